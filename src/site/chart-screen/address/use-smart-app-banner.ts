import { useEffect, useLayoutEffect } from 'react';
import { siteUrl } from '../../addresses/site-links.ts';

const STORE_HOSTS = ['apps.apple.com', 'itunes.apple.com'];
const META = 'apple-itunes-app';

const banner = () => document.querySelector<HTMLMetaElement>(`meta[name="${META}"]`);

/** The id in an App Store address; null for any other address. */
export function idOfListing(listing: string | null): string | null {
  if (!listing || !URL.canParse(listing)) return null;
  const { host, pathname } = new URL(listing);
  const id = /\/id(\d+)(?:\/|$)/.exec(pathname)?.[1];
  return id && STORE_HOSTS.includes(host) && Number(id) > 0 ? id : null;
}

/** Keeps the browser's own offer of the app pointed at what the chart shows. */
export function useSmartAppBanner(appPath: string | null, listing: string | null): void {
  const id = idOfListing(listing);
  useLayoutEffect(() => {
    if (id === null) return;
    const before = banner()?.content;
    return () => {
      if (before === undefined) banner()?.remove();
      else banner()?.setAttribute('content', before);
    };
  }, [id]);
  useEffect(() => {
    if (id === null) return;
    const meta = banner() ?? document.head.appendChild(document.createElement('meta'));
    meta.name = META;
    const argument = appPath === null ? '' : `, app-argument=${siteUrl(appPath)}`;
    meta.content = `app-id=${id}${argument}`;
  }, [appPath, id]);
}
