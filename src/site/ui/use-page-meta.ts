import { useEffect } from 'react';
import { siteUrl } from '../addresses/site-links.ts';

/** One schema.org node. */
export type JsonLdNode = Readonly<Record<string, unknown>>;

export interface PageMeta {
  /** The page's own path on the site, stated rather than read from the address. */
  path: string;
  title: string;
  description: string;
  /** Site path of the picture that shared links show. */
  image?: string;
  jsonLd?: readonly JsonLdNode[];
  /** Search engines leave it out, whatever the document says. */
  isUnlisted?: boolean;
}

const DEFAULT_SHARE_IMAGE = '/og/og-default.jpg';
export const PAGE_JSON_LD_SELECTOR = 'script[type="application/ld+json"][data-page-meta]';

/** Makes the document's head describe the page that is on the screen. */
export function usePageMeta({
  path,
  title,
  description,
  image = DEFAULT_SHARE_IMAGE,
  jsonLd,
  isUnlisted = false,
}: PageMeta): void {
  useEffect(() => {
    const address = siteUrl(path);
    const picture = siteUrl(image);
    document.title = title;
    writeMeta('name', 'description', description);
    writeCanonical(address);
    writeMeta('property', 'og:url', address);
    writeMeta('property', 'og:title', title);
    writeMeta('property', 'og:description', description);
    writeMeta('property', 'og:image', picture);
    writeMeta('property', 'og:image:alt', title);
    writeMeta('name', 'twitter:title', title);
    writeMeta('name', 'twitter:description', description);
    writeMeta('name', 'twitter:image', picture);
    writeMeta('name', 'twitter:image:alt', title);
    writePageJsonLd(jsonLd);
  }, [path, title, description, image, jsonLd]);
  useEffect(() => {
    if (!isUnlisted) return;
    const robots = headElement('meta', 'name', 'robots');
    const others = robots.getAttribute('content') ?? '';
    robots.setAttribute('content', 'noindex');
    return () => robots.setAttribute('content', others);
  }, [isUnlisted]);
}

function writeMeta(key: 'name' | 'property', name: string, content: string): void {
  headElement('meta', key, name).setAttribute('content', content);
}

function writeCanonical(address: string): void {
  headElement('link', 'rel', 'canonical').setAttribute('href', address);
}

/** The document's own element where there is one, so that the head never holds two. */
function headElement(tag: 'meta' | 'link', key: string, value: string): Element {
  const found = document.head.querySelector(`${tag}[${key}="${value}"]`);
  if (found) return found;
  const element = document.createElement(tag);
  element.setAttribute(key, value);
  document.head.append(element);
  return element;
}

function writePageJsonLd(nodes: readonly JsonLdNode[] = []): void {
  let script = document.head.querySelector(PAGE_JSON_LD_SELECTOR);
  if (nodes.length === 0) {
    script?.remove();
    return;
  }
  if (!script) {
    script = document.createElement('script');
    script.setAttribute('type', 'application/ld+json');
    script.setAttribute('data-page-meta', '');
    document.head.append(script);
  }
  const graph = { '@context': 'https://schema.org', '@graph': nodes };
  // No value may close the script element.
  script.textContent = JSON.stringify(graph).replaceAll('<', '\\u003c');
}
