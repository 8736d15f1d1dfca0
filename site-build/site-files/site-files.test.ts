import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { matchPath } from 'react-router';
import { expect, it, vi } from 'vitest';
import { AGENT_CLAIMS } from '../../src/site/pages/common/agent-claims.ts';
import { ROUTES } from '../../src/site/site-frame/route-table.ts';
import { findCredential } from '../find-credential.ts';
import { siteFiles } from './index.ts';

vi.hoisted(() => {
  vi.stubEnv('APP_STORE_URL', 'https://store.example');
  vi.stubEnv('UPDATE_FEED', 'https://updates.example');
  vi.stubEnv('SITE_DESKTOP_SYSTEMS', 'macos windows linux');
});

const BUILT_AT = new Date('2027-01-05T10:00:00Z');
const POST = {
  slug: 'depth',
  title: 'Depth: "least" & <most>',
  description: 'a',
  date: '2027-01-05',
};
const OLDER = { slug: 'older', title: 'Older', description: 'b', date: '2026-09-11' };
const files = siteFiles([POST, OLDER], BUILT_AT);

/** As a crawler reads it: the longest rule of its own group decides. */
function mayFetch(agent: string, path: string): boolean {
  const groups = files['robots.txt']!.split(/^User-agent: /m).slice(1);
  const group = groups.find((text) => text.startsWith(`${agent}\n`)) ?? groups.at(-1)!;
  const rules = [...group.matchAll(/^(Allow|Disallow): (.*)$/gm)].filter(([, , start]) =>
    path.startsWith(start!),
  );
  rules.sort((a, b) => b[2]!.length - a[2]!.length);
  return rules[0]?.[1] !== 'Disallow';
}

it('reads no setting that the example file leaves out', () => {
  const read = (file: string) => readFileSync(join(import.meta.dirname, '../..', file), 'utf8');
  const sources = ['src/site/build-settings.ts', 'site-build/site-files/settings.ts'].map(read);
  const names = sources.join().matchAll(/import\.meta\.env\?\.(\w+)/g);
  const example = read('site.env.example');
  const missing = [...names]
    .map(([, name]) => name!)
    .filter((name) => !example.includes(`${name}=`));
  // Only the local services build another kind of site.
  expect(missing).toEqual(['SITE_KIND']);
});

it('gives each of twelve crawlers all thirteen rules', () => {
  const groups = files['robots.txt']!.split(/^User-agent: /m).slice(1);
  expect(groups.map((group) => group.match(/^Disallow: /gm)?.length)).toEqual(Array(12).fill(13));
  for (const path of ['/account/delete', '/crew/a', '/i/a', '/unsubscribe-marketing', '/admin']) {
    expect([mayFetch('Googlebot', path), mayFetch('Unknown', path)], path).toEqual([false, false]);
  }
  expect(mayFetch('GPTBot', '/llms.txt')).toBe(true);
});

it('lists every public page and note, and no page that needs a sign-in or a token', () => {
  const listed = [...files['sitemap.xml']!.matchAll(/<loc>https:\/\/[^/]+(.*?)<\/loc>/g)].map(
    ([, path]) => path!,
  );
  expect(listed).toEqual(expect.arrayContaining(['/terms', '/blog', '/blog/depth', '/blog/older']));
  for (const route of ROUTES) {
    if (!('screen' in route)) continue;
    const isListed = listed.some((path) => matchPath(route.path, path));
    expect(isListed, route.path).toBe(mayFetch('*', route.path));
    if (route.auth) expect(isListed, route.path).toBe(false);
  }
});

it('tells programs the same claims as the page, and describes every page in the sitemap', () => {
  const text = files['llms.txt']!;
  expect(text.match(/^# /gm)).toHaveLength(1);
  const claims = [...text.matchAll(/^\d+\. \*\*(.+)\*\* — (.+)$/gm)];
  expect(claims.map(([, id, claim]) => ({ id, claim }))).toEqual(AGENT_CLAIMS);
  // Without hosts of its own, the site speaks of no developer platform.
  expect(claims).toHaveLength(6);
  expect(text).not.toMatch(/https:\/\/\/|openapi|\/developers|undefined/);
  for (const [, address] of files['sitemap.xml']!.matchAll(/<loc>(.*?)<\/loc>/g)) {
    expect(text).toContain(`- \`${address}\` — `);
  }
  expect(siteFiles([], BUILT_AT)['llms.txt']).toBe(text.replace(/^- `[^`]*\/blog\/.*\n/gm, ''));
});

it.each([
  {
    ...{ feed: '', providers: 'none', lacks: ['Linux', 'the desktop', 'Apple', 'Google'] },
    knows: ['You sign in with an email address and a password.'],
  },
  {
    ...{ feed: 'https://updates.example', providers: 'google', lacks: ['Apple'] },
    knows: ['Linux', 'with an email address and a password or with Google.'],
  },
])('speaks of nothing that the site lacks, with "$feed"', async (site) => {
  expect(files['llms.txt']).toMatch(/App Store; .*macOS, Windows and Linux/);
  vi.resetModules();
  vi.stubEnv('APP_STORE_URL', '');
  vi.stubEnv('UPDATE_FEED', site.feed);
  vi.stubEnv('SITE_DESKTOP_SYSTEMS', '');
  vi.stubEnv('SITE_SIGN_IN_PROVIDERS', site.providers);
  const { siteFiles: filesOfThis } = await import('./index.ts');
  const text = filesOfThis([], BUILT_AT)['llms.txt']!;
  for (const name of site.knows) expect(text).toContain(name);
  for (const name of [...site.lacks, 'App Store', 'Google Play', 'iPhone', 'macOS', 'Windows']) {
    expect(text).not.toContain(name);
  }
});

it('dates the feed by its newest note, and the security contact by the build', () => {
  const feed = files['feed.xml']!;
  expect(feed).toContain('<title>Depth: "least" &amp; &lt;most&gt;</title>');
  expect([...feed.matchAll(/<updated>(.*)<\/updated>/g)].map(([, time]) => time)).toEqual([
    '2027-01-05T00:00:00Z',
    '2027-01-05T00:00:00Z',
    '2026-09-11T00:00:00Z',
  ]);
  const [, expires] = /Expires: (.*)/.exec(files['.well-known/security.txt']!)!;
  const days = (Date.parse(expires!) - BUILT_AT.getTime()) / 86_400_000;
  expect(days > 300 && days < 365).toBe(true);
});

const token = (role: string) =>
  `${['{"alg":"HS256"}', `{"role":"${role}"}`].map((part) => Buffer.from(part).toString('base64url')).join('.')}.c2ln`;

it.each([
  [`key="${token('service_role')}"`, "the backend's service key"],
  [`key="${token('anon')}"`, null],
  [`ghp_${'a1B2'.repeat(9)}`, 'a GitHub token'],
])('looks for secrets in what is published: %s', (text, found) => {
  expect(findCredential(text)).toBe(found);
});
