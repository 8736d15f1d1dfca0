import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { cspHosts, desktopCsp } from './csp.ts';
import { pageFiles } from './page-files.ts';

const root = mkdtempSync(join(tmpdir(), 'page-files-'));
afterAll(() => rmSync(root, { recursive: true }));
const put = (path: string, text: string) => {
  mkdirSync(join(root, path, '..'), { recursive: true });
  writeFileSync(join(root, path), text);
};
put('secret.txt', 'secret');
put('site-secret.txt', 'secret');
put('site/index.html', 'the client');
put('site/assets/Mark.SVG', 'a mark');
put('site/tiles.pmtiles', 'tiles');
put('pages/host.html', 'host page');

const serve = pageFiles(
  { site: join(root, 'site'), shell: join(root, 'pages') },
  'the policy',
  false,
);
const ask = (path: string, from = serve) =>
  from({ address: `app://dudariva${path}`, method: 'GET', headers: {} });

it.each([
  ['/', 'the client', 'text/html; charset=utf-8'],
  ['/app/chart?c=1,2', 'the client', 'text/html; charset=utf-8'],
  ['/signin', 'the client', 'text/html; charset=utf-8'],
  ['/assets/Mark.SVG', 'a mark', 'image/svg+xml'],
  ['/tiles.pmtiles', 'tiles', 'application/octet-stream'],
  ['/_desktop/host.html?x=1', 'host page', 'text/html; charset=utf-8'],
  ['/..%2fpages/host', 'the client', 'text/html; charset=utf-8'],
  ['/assets/', 'the client', 'text/html; charset=utf-8'],
  ['/100%', 'the client', 'text/html; charset=utf-8'],
])('%s answers %s', async (path, body, type) => {
  const answer = await ask(path);
  expect([answer.status, String(answer.body)]).toEqual([200, body]);
  expect(answer.headers).toEqual({
    'content-type': type,
    'content-security-policy': 'the policy',
    'x-content-type-options': 'nosniff',
  });
});

it.each([
  '/x.png',
  '/_desktop/none.html',
  '/_desktop/index',
  '/_desktop/',
  '/assets/%.svg',
  '/..%2fsecret.txt',
  '/%2e%2e%2f%2e%2e%2fsecret.txt',
  '/..%2fsite-secret.txt',
  '/_desktop/..%2fsecret.txt',
])('%s is not found', async (path) => {
  expect(await ask(path)).toEqual({ status: 404, body: 'not found' });
});

it('says what is missing when there is no client build', async () => {
  const empty = pageFiles({ site: join(root, 'none<1>'), shell: root }, '', false);
  const answer = await ask('/app/chart', empty);
  expect(answer.status).toBe(500);
  expect(answer.body).toContain('There is no <code>none&#60;1>/</code> to load.');
  expect((await ask('/', empty)).status).toBe(404);
});

it('lets pages reach the services of their build and no others', () => {
  const connect = (settings: Record<string, string>) =>
    /connect-src [^;]*/.exec(desktopCsp(cspHosts(settings)))?.[0].split(' ') ?? [];
  const without = connect({});
  const withLocal = connect({
    MIRL_SUPABASE_URL: 'http://localhost:4181/',
    TILE_WORKER_BASE: 'http://localhost:4182/tiles',
    OFFLINE_BASE_URL: 'javascript:alert(1)',
  });
  expect(withLocal.filter((source) => !without.includes(source))).toEqual([
    'http://localhost:4181',
    'ws://localhost:4181',
    'http://localhost:4182',
  ]);
});

it('shows the pictures of the public site, which no package has, while that answers with pictures', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch');
  const folders = { site: join(root, 'site'), shell: root, publicSite: 'https://site.test' };
  const from = pageFiles(folders, 'the policy', true);
  const answers: [string, number][] = [
    ['image/webp', 200],
    ['text/html', 404],
  ];
  for (const [type, status] of answers) {
    fetched.mockResolvedValue(new Response('a picture', { headers: { 'content-type': type } }));
    expect(await ask('/shots/chart.webp', from)).toMatchObject({ status });
  }
  expect(fetched).toHaveBeenCalledWith('https://site.test/shots/chart.webp');
});
