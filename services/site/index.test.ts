import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { RunningService } from '../service.ts';
import { startSite } from './index.ts';

const FILES = {
  'index.html': 'the client',
  'privacy/index.html': 'the policy',
  'robots.txt': 'rules',
  'admin/index.html': 'the editor',
  '.well-known/apple-app-site-association': '{}',
};

const folder = mkdtempSync(join(tmpdir(), 'site-'));
let site: RunningService;

beforeAll(async () => {
  for (const [name, text] of Object.entries(FILES)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  site = await startSite({ port: 0, folder, productionHost: 'charts.example' });
});
afterAll(async () => {
  await site.close();
  rmSync(folder, { recursive: true });
});

it.each([
  ['/robots.txt', 200, 'rules'],
  ['/feed.xml', 404, 'not found'],
  ['/.well-known/assetlinks.json', 404, 'not found'],
  ['/.well-known/anything', 404, 'not found'],
  ['/privacy', 200, 'the policy'],
  ['/privacy/?from=mail', 200, 'the policy'],
  ['/press', 200, 'the client'],
  ['/none.png', 404, 'not found'],
])('answers %s with %i, %s', async (path, status, text) => {
  const answer = await fetch(site.url + path);
  expect([answer.status, await answer.text()]).toEqual([status, text]);
});

it('keeps every host but one out of indexes, and other scripts out of the editor', async () => {
  const robots = (host: string) =>
    new Promise((resolve) => {
      get(site.url, { headers: { host } }, (answer) => {
        answer.resume();
        resolve(answer.headers['x-robots-tag']);
      });
    });
  expect(await robots('staging.charts.example')).toBe('noindex, nofollow');
  expect(await robots('charts.example')).toBeUndefined();
  const editor = await fetch(`${site.url}/admin`);
  expect(editor.headers.get('content-security-policy')).toBe("script-src 'self'");
  const links = await fetch(`${site.url}/.well-known/apple-app-site-association`);
  expect(links.headers.get('content-type')).toBe('application/json');
});
