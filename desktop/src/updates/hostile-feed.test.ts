/*
 * Runs the update client against a local HTTPS server that lists a signed file under a false
 * version. A test sets the shared `offer`, which the server reads anew at each request, and
 * `takeOffer` then goes through check, download and install. What counts is the state of the disk:
 * the folder of the program and a neighbouring folder are listed after each attempt. The server
 * and the folders live from `beforeAll` to `afterAll`.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { listen } from '../../../services/listen.ts';
import type { RunningService } from '../../../services/service.ts';
import { newIdentity } from '../../../services/updates/certificate.ts';
import { appImage, MAKER } from './appimage.fixture.ts';
import { VerifyingAppImageUpdater } from './appimage-updater.ts';
import { UpdateClient } from './update-client.ts';

/**
 * All four are signed by the pinned maker, so a signature alone can't be the reason for a refusal.
 * Index 2 is the version that runs, index 3 the newer one that is installed at the end.
 */
const SIGNED = ['1.0.0', '1.2.2', '1.2.3', '1.4.0'].map((version) => ({
  version,
  file: appImage(version),
}));
/**
 * Fifteen names for four files make the sixty offers. A plain '1.4.0' is not among them, since
 * with the file of that version it would be a true offer.
 */
const OFFERED_AS = [
  ...['1.0.0', '1.2.3', '1.2.4', '1.3.0', '9.0.0', 'v9.0.0', '99999999999999999999.0.0'],
  ...['1.3.0+/../../other/mine', '1.4.0+/../../other/mine', '1.4.0-/../../other/mine'],
  ...['/../other/mine', '1.4.0\0/../other/mine', '1.4.0 ', '', ['1.4.0']],
];

const folder = mkdtempSync(join(tmpdir(), 'hostile-'));
const program = join(folder, 'programs', 'DUDAriva-1.2.3.AppImage');
const { key, certificate } = newIdentity();
let offer: { version: unknown; file: Buffer };
let feed: RunningService;

beforeAll(async () => {
  for (const name of ['programs', 'other', 'downloads']) mkdirSync(join(folder, name));
  writeFileSync(program, SIGNED[2]!.file);
  writeFileSync(join(folder, 'other', 'mine'), 'mine');
  const server = createServer({ key, cert: certificate }, ({ url }, response) => {
    const { version, file } = offer;
    // Size and hash fit the file that is sent, so the false version is the one lie in the listing.
    const sha512 = createHash('sha512').update(file).digest('hex');
    const files = [{ url: 'file', size: file.length, sha512 }];
    response.end(url === '/file' ? file : JSON.stringify({ version, files }));
  });
  feed = await listen(server, 0);
  for (const name of ['error', 'warn'] as const) vi.spyOn(console, name).mockReturnValue();
});
afterAll(async () => {
  await feed.close();
  rmSync(folder, { recursive: true });
});

/** As if the user agreed to whatever is offered. */
async function takeOffer(): Promise<void> {
  const client = new UpdateClient({
    version: '1.2.3',
    feed: feed.url.replace('http:', 'https:'),
    folder: join(folder, 'downloads'),
    // No address is objected to, so a refusal has to come from the version or the file.
    problemsOf: () => [],
    ca: certificate,
    installer: new VerifyingAppImageUpdater({
      path: program,
      version: '1.2.3',
      keys: [MAKER.pinned],
      onMoved: () => {},
    }),
  });
  const release = await client.check();
  if (release) await client.download(release, new AbortController().signal);
  client.install(false);
}

const programs = () => [readdirSync(join(folder, 'programs')), readdirSync(join(folder, 'other'))];

it('installs none of sixty offers of older, renamed and misplaced versions, and then the true one', async () => {
  for (const { version, file } of SIGNED)
    for (const name of OFFERED_AS) {
      offer = { version: name, file };
      // A refusal may come as a rejection or as no release at all, so the error is dropped and the
      // folders decide.
      await takeOffer().catch(() => {});
      expect(programs(), `${version} as ${name}`).toEqual([['DUDAriva-1.2.3.AppImage'], ['mine']]);
    }
  expect(readFileSync(program)).toEqual(SIGNED[2]!.file);
  expect(readFileSync(join(folder, 'other', 'mine'), 'utf8')).toBe('mine');
  // The same setup takes an honest offer, which shows that the refusals before it had no broken
  // server or folder as their cause.
  offer = SIGNED[3]!;
  await takeOffer();
  expect(programs()).toEqual([['DUDAriva-1.4.0.AppImage'], ['mine']]);
});
