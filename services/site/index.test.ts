/*
 * Starts the real site server on temporary folders and asks it over HTTP. One folder plays the
 * built site, the other the desktop releases. All tests share the one server, which is started
 * before them and closed before its folders are removed.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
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
const releases = mkdtempSync(join(tmpdir(), 'releases-'));
let site: RunningService;

beforeAll(async () => {
  for (const [name, text] of Object.entries(FILES)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  mkdirSync(join(releases, 'linux-x64'), { recursive: true });
  // Each file holds its own version, so an answer's body tells which one was sent. Sorted as text,
  // 1.9.0 would come after 1.10.0 and win wrongly.
  for (const version of ['1.10.0', '1.9.0', '1.10.0-beta.2'])
    writeFileSync(join(releases, 'linux-x64', `DUDAriva-${version}-x64.AppImage`), version);
  site = await startSite({ port: 0, folder, releases, productionHost: 'charts.example' });
});
afterAll(async () => {
  await site.close();
  for (const each of [folder, releases]) rmSync(each, { recursive: true });
});

// The cases follow the order of the lookup: a file of that name, then a kept page in a folder of
// that name, then the client's document. Only a path without an ending gets that far, so "/press"
// is answered and "/none.png" isn't. Paths that programs ask for stop after the first step.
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
  // The Host header is set by hand while the connection still goes to the local server, so one
  // server can be seen under several names.
  const robots = (host: string) =>
    new Promise((resolve) => {
      get(site.url, { headers: { host } }, (answer) => {
        // Only the headers matter here, but an unread body would keep the connection busy.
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

it('sends with every page the policy that other hosts are told to send', async () => {
  const page = await fetch(`${site.url}/press`);
  const policy = page.headers.get('content-security-policy');
  expect(policy).toContain(
    "frame-ancestors 'none'; form-action 'self'; script-src 'self' https://",
  );
  // The guide has to quote the policy word for word between double quotes, so a change to the
  // policy needs the same change there.
  expect(readFileSync(join(PROJECT_ROOT, 'RUNNING.md'), 'utf8')).toContain(`"${policy}"`);
});

it('gives the newest application to whoever presses a download button, or says that there is none', async () => {
  const application = await fetch(`${site.url}/desktop/latest/x64.AppImage`);
  expect(await application.text()).toBe('1.10.0');
  expect(application.headers.get('content-disposition')).toBe(
    'attachment; filename="DUDAriva-1.10.0-x64.AppImage"',
  );
  // Only a Linux folder was made above, so this system has no release to offer.
  const none = await fetch(`${site.url}/desktop/latest/setup.exe`);
  expect([none.status, await none.text()]).toEqual([404, expect.stringContaining('no DUDAriva')]);
});
