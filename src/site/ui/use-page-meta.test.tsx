// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { type PageMeta, usePageMeta } from './use-page-meta.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

function Page(meta: PageMeta) {
  usePageMeta(meta);
  return null;
}

it('rewrites the document head in place and keeps the site-level graph', async () => {
  // The head starts out filled, as a served document's would be, so that elements have to be
  // reused. Its script lacks the data-page-meta mark by which the hook finds its own.
  document.head.innerHTML = `
    <title>Site</title>
    <meta name="description" content="site">
    <link rel="canonical" href="https://old/">
    <meta property="og:title" content="site">
    <meta name="robots" content="index">
    <script type="application/ld+json">{"site":true}</script>`;
  const root = createRoot(document.createElement('div'));
  const show = (meta: PageMeta) => act(async () => root.render(<Page {...meta} />));
  const graphs = () =>
    [...document.head.querySelectorAll('script')].map((script) => JSON.parse(script.innerHTML));
  const sign = { path: 'developers', title: 'API', description: 'For developers' };
  // Written out raw, this value would end the script element early.
  const hostile = { name: '</script><b>' };

  await show({ ...sign, jsonLd: [hostile] });
  expect(document.title).toBe('API');
  const canonical = document.head.querySelectorAll('link[rel=canonical]');
  // A list of exactly one: the old link was changed and no second one added.
  expect([...canonical].map((link) => link.getAttribute('href'))).toEqual([
    expect.stringMatching(/^https?:\/\/[^/]+\/developers$/),
  ]);
  expect(document.head.querySelectorAll('[property="og:title"]')).toHaveLength(1);
  expect(document.head.innerHTML).not.toContain('</script><b>');
  expect(graphs()).toEqual([
    { site: true },
    { '@context': 'https://schema.org', '@graph': [hostile] },
  ]);

  // Without nodes the page's own script is removed, and the site's stays.
  await show(sign);
  expect(graphs()).toEqual([{ site: true }]);
  const robots = () => document.head.querySelector('[name=robots]')?.getAttribute('content');
  await show({ ...sign, isUnlisted: true });
  expect(robots()).toBe('noindex');
  // The effect's cleanup puts back the content it found, 'index'.
  await show(sign);
  expect(robots()).toBe('index');
});
