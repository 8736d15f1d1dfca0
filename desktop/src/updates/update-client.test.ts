/*
 * Runs UpdateClient against a real local update service over https, with just the installer
 * replaced by spies. One server and one release file serve all tests, while each test gets its own
 * download folder. The tests follow a release from check through download and judge to install,
 * and then the ways a download can fail, looking at what is left in the folder afterwards.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { startUpdates, type UpdateService } from '../../../services/updates/index.ts';
import { UpdateClient, type UpdateClientOptions } from './update-client.ts';
import { feedProblems } from './update-policy.ts';

const releases = mkdtempSync(join(tmpdir(), 'releases-'));
const file = join(releases, 'test-x64', 'DUDAriva-1.3.0.AppImage');
let server: UpdateService;
let folder: string;

beforeAll(async () => {
  server = await startUpdates({ port: 0, folder: releases });
  mkdirSync(join(releases, 'test-x64'));
  // These 11 bytes are the size and the final progress that the tests below expect.
  writeFileSync(file, 'the new one');
});
afterAll(async () => {
  await server.close();
  rmSync(releases, { recursive: true });
});
// A download is named after its digest and reused when whole, so a folder shared between tests
// would let one test skip the download of another.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'downloads-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Each call makes a new client with new spies. The options are spread last, so an installer given
 * there replaces the one returned here; such a test must look at its own.
 */
function clientOf(options: Partial<UpdateClientOptions> = {}) {
  const installer = {
    closedFolder: () => null,
    judge: vi.fn(async () => {}),
    install: vi.fn(() => ({ program: null })),
  };
  const client = new UpdateClient({
    version: '1.2.3',
    feed: `${server.url}/desktop/test-x64.json`,
    folder,
    installer,
    problemsOf: (address) => feedProblems(address, 'localhost'),
    ca: server.ca,
    ...options,
  });
  return { client, installer };
}

const unstopped = new AbortController().signal;

it('downloads nothing that could not be installed beside the running application', async () => {
  // The copy goes to the same file system as the download, so room for two files is demanded while
  // the download isn't there yet.
  const installer = { ...clientOf().installer, copiesTo: folder };
  const { client } = clientOf({ installer });
  const release = (await client.check())!;
  const [file] = release.files;
  // Twice 2 ** 60 bytes is more than the disk has free, and the check comes before the request, so
  // the folder stays empty.
  const huge = { ...release, files: [{ ...file!, size: 2 ** 60 }] };
  await expect(client.download(huge, unstopped)).rejects.toMatchObject({ code: 'ENOSPC' });
  expect(readdirSync(folder)).toEqual([]);
  await client.download(release, unstopped);
  expect(installer.judge).toHaveBeenCalledOnce();
});

it('finds what is newer, downloads it, has it judged, and installs it at the end', async () => {
  const { client, installer } = clientOf();
  const release = await client.check();
  expect(release).toMatchObject({ version: '1.3.0', files: [{ size: 11 }] });
  const progress = vi.fn();
  client.on('progress', progress);
  await client.download(release!, unstopped);
  // The client holds back the full count until size and digest have been checked, so this last
  // event also says that the file is whole.
  expect(progress).toHaveBeenLastCalledWith({ transferred: 11, total: 11 });
  expect(installer.judge).toHaveBeenCalledOnce();
  client.install(false);
  expect(installer.install).toHaveBeenCalledWith(
    join(folder, readdirSync(folder)[0]!),
    '1.3.0',
    false,
  );

  expect(await clientOf({ version: '1.3.0' }).client.check()).toBeNull();
});

it('downloads nothing twice that is whole', async () => {
  const release = await clientOf().client.check();
  await clientOf().client.download(release!, unstopped);
  const feed = 'https://localhost:1/';
  // A different client finds the file by its digest alone. It is still judged again, since a
  // verdict isn't kept with the file.
  const { client, installer } = clientOf({ feed });
  await client.download(release!, unstopped);
  expect(installer.judge).toHaveBeenCalledOnce();
});

it.each([
  [{ ca: undefined }, /self-signed|self signed/],
  [{ feed: 'https://example.org/x.json' }, /not a localhost host: example.org/],
  [{ feed: 'http://localhost/x.json' }, /must be https, got http/],
])('asks nobody that it may not trust: %o', async (options, words) => {
  // Without the certificate the TLS connection fails; the other two addresses are refused by
  // problemsOf before a request is made.
  await expect(clientOf(options).client.check()).rejects.toThrow(words);
});

it('judges the address of the file, too', async () => {
  const sha512 = createHash('sha512').update('').digest('hex');
  // An absolute address ignores the feed it is resolved against, so the host has to be checked
  // again at download.
  const files = [{ url: 'https://mirror.example.org/x', size: 1, sha512 }];
  const release = { version: '2.0.0', files, notes: null };
  await expect(clientOf().client.download(release, unstopped)).rejects.toThrow(
    /not a localhost host: mirror.example.org/,
  );
});

it('throws away what is damaged, cut short, not trusted or not wanted any more', async () => {
  const { client, installer } = clientOf();
  const release = (await client.check())!;
  const [listed] = release.files;
  const changed = (change: object) => ({ ...release, files: [{ ...listed!, ...change }] });
  // Hands back the error as a value; a download that succeeds gives undefined, which matches none
  // of the expectations.
  const fails = (given: typeof release, signal = unstopped) =>
    client.download(given, signal).catch((error: unknown) => error);
  expect(await fails(changed({ sha512: 'a'.repeat(128) }))).toMatchObject({
    code: 'ERR_CHECKSUM_MISMATCH',
  });
  // The same 11 bytes against other sizes: above 5 the transfer is broken off as damaged, and
  // below 50 it counts as cut short before the digest is compared.
  expect(await fails(changed({ size: 5 }))).toMatchObject({ code: 'ERR_CHECKSUM_MISMATCH' });
  expect(await fails(changed({ size: 50 }))).toMatchObject({ message: /^Response ends without/ });
  expect(await fails(changed({ url: 'none' }))).toMatchObject({ statusCode: 404 });
  expect(await fails(release, AbortSignal.abort())).toMatchObject({ name: 'AbortError' });
  // The file now arrives whole and is removed because judge rejects it.
  installer.judge.mockRejectedValue(new Error('it is not signed'));
  expect(await fails(release)).toMatchObject({ message: 'it is not signed' });
  expect(readdirSync(folder)).toEqual([]);
  // No download got as far as being marked ready, so install has nothing to hand over.
  client.install(true);
  expect(installer.install).not.toHaveBeenCalled();
  expect(existsSync(file)).toBe(true);
});
