/*
 * Exercises `DesktopFiles` against a real temporary folder, so links, folders and leftover parts
 * behave as the file system makes them. Each test gets a fresh store whose root doesn't exist yet;
 * a test that needs something there beforehand creates it itself. The store answers with records
 * instead of throwing, so `given` unwraps an answer that has to succeed, and `codeOf` reduces one
 * to its error code or 'ok'. The last test mounts a tiny disk, and so needs Linux and root rights.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { BridgeResult } from '../../../src/desktop-bridge/bridge-result.ts';
import { DesktopFiles } from './files.ts';

let folder = '';
let root = '';
let store: DesktopFiles;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'charts-'));
  // One level below the temporary folder, so that what a test places beside the store is removed
  // with it afterwards.
  root = join(folder, 'charts');
  store = new DesktopFiles(root);
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const bytes = (text: string) => new TextEncoder().encode(text);

/**
 * Throws on a failure record, so a step that only prepares a test stops it there and shows the
 * code and message.
 */
async function given<T>(answer: Promise<BridgeResult<T>>): Promise<T> {
  const result = await answer;
  if (result.status === 'error') throw new Error(`${result.code}: ${result.message}`);
  return result.value;
}
const textOf = async (path: string) => new TextDecoder().decode(await given(store.read(path)));
const codeOf = async (answer: Promise<BridgeResult>) => {
  const result = await answer;
  return result.status === 'error' ? result.code : 'ok';
};

it('reads back what it wrote, whole, in ranges and by its digest', async () => {
  await given(store.write('packs/A/b1.pmtiles', bytes('12345678')));
  expect(await textOf('packs/A/b1.pmtiles')).toBe('12345678');
  const range = async (offset: number, length: number) =>
    new TextDecoder().decode(await given(store.readRange('packs/A/b1.pmtiles', offset, length)));
  // Of eight bytes, 4 from offset 2 are '3456'. From offset 6 only two are left, though 100 are
  // asked for, and offset 9 lies past the end, which gives an empty range and no failure.
  expect([await range(2, 4), await range(6, 100), await range(9, 5)]).toEqual(['3456', '78', '']);
  expect(await given(store.size('packs/A/b1.pmtiles'))).toBe(8);
  expect(await given(store.digest('packs/A/b1.pmtiles'))).toBe(
    createHash('sha256').update('12345678').digest('hex'),
  );
  await given(store.remove('packs/A/b1.pmtiles'));
  // The second removal finds nothing and must still succeed.
  await given(store.remove('packs/A/b1.pmtiles'));
  expect(await given(store.exists('packs/A/b1.pmtiles'))).toBe(false);
  expect(await given(store.freeSpace())).toBeGreaterThan(0);
});

// The questions are functions because this table is built before `beforeEach` has made a store. An
// empty range is 'ok' even for a missing file, since the store never opens it.
it.each([
  ['a missing file', 'NotFoundError', () => store.read('none')],
  ['the digest of a missing file', 'NotFoundError', () => store.digest('folder/none')],
  ['the size of a missing file', 'NotFoundError', () => store.size('none')],
  ['an empty range of a missing file', 'ok', () => store.readRange('none', 0, 0)],
  ['a range from half a byte', 'RangeError', () => store.readRange('none', 1.5, 1)],
  ['a folder', 'FileReadError', () => store.read('folder')],
  ['the size of a folder', 'FileTypeError', () => store.size('folder')],
  ['whether a folder exists', 'FileTypeError', () => store.exists('folder')],
  ['removing a folder', 'FileRemoveError', () => store.remove('folder')],
  ['writing over a folder', 'FileWriteError', () => store.write('folder', bytes('x'))],
  ['writing below a file', 'FileWriteError', () => store.write('file/x', bytes('x'))],
  ['a path with a character no path has', 'FileStatError', () => store.read('a\0b')],
])('%s answers %s', async (_, code, ask) => {
  mkdirSync(join(root, 'folder'), { recursive: true });
  writeFileSync(join(root, 'file'), 'x');
  expect(await codeOf(ask())).toBe(code);
});

it('lets no path out of its folder, be it by name or through a link', async () => {
  // These are refused for their text alone, while the root doesn't even exist.
  for (const path of ['../escaped.bin', '/tmp/x', 'a//b', '', 'a/./b', 'a/..'])
    expect(await codeOf(store.write(path, bytes('x')))).toBe('FilePathError');
  mkdirSync(root);
  mkdirSync(join(folder, 'outside'));
  symlinkSync(join(folder, 'outside'), join(root, 'away'));
  // The link's target doesn't exist yet, so opening it for writing would create a file outside the
  // root.
  symlinkSync(join(folder, 'outside', 'new'), join(root, 'dangling'));
  // `b` itself is no link, but the part that its bytes would go to first is one.
  symlinkSync(join(folder, 'outside', 'new'), join(root, 'b.part'));
  for (const path of ['away/x', 'away/deeper/x', 'dangling', 'b'])
    expect(await codeOf(store.openWrite(path))).toBe('FilePathError');
  // Still empty: the refusal comes before any folder is made, so not even `deeper` was created
  // behind the link.
  expect(readdirSync(join(folder, 'outside'))).toEqual([]);
});

it('gives a file that arrives piece by piece its name when it is whole', async () => {
  const first = await given(store.openWrite('pack'));
  expect(first.startedAt).toBe(0);
  await given(store.writeChunk(first.id, bytes('12345678')));
  // Until the writer is closed the bytes lie in the part, and the target's name stays free.
  expect(await given(store.exists('pack'))).toBe(false);
  await given(store.keepWrite(first.id));
  expect(await given(store.partialSize('pack'))).toBe(8);

  // With `append` the writer goes on after the 8 kept bytes, and `startedAt` tells the sender
  // where to resume.
  const second = await given(store.openWrite('pack', true));
  expect(second.startedAt).toBe(8);
  // Not waited for: a page may send the next piece, and the end, before it has the answer.
  const pieces = ['9', 'abcdef'].map((piece) => store.writeChunk(second.id, bytes(piece)));
  // The writer has to take calls in the order they were made: 8 kept bytes, then 1, then 6, make
  // the 15 of the finished file.
  await given(store.closeWrite(second.id));
  expect(await Promise.all(pieces.map(codeOf))).toEqual(['ok', 'ok']);
  expect(await textOf('pack')).toBe('123456789abcdef');

  // Without `append`, and over a finished file: aborting drops the new bytes and their part, and
  // the old content stays.
  const third = await given(store.openWrite('pack'));
  await given(store.writeChunk(third.id, bytes('new')));
  await given(store.abortWrite(third.id));
  expect(await codeOf(store.writeChunk(third.id, bytes('late')))).toBe('FileWriteError');
  expect([await textOf('pack'), readdirSync(root)]).toEqual(['123456789abcdef', ['pack']]);
});

it('keeps a page from the writers of the core, and leaves their parts when the page goes', async () => {
  // This writer belongs to 'overnight'; the calls below that name no owner act as the page.
  const own = await given(store.openWrite('own', false, 'overnight'));
  const page = await given(store.openWrite('page'));
  await given(store.writeChunk(page.id, bytes('kept')));
  expect(await codeOf(store.writeChunk(own.id, bytes('x')))).toBe('FileWriteError');
  // Ending a writer of someone else answers 'ok' but must do nothing, as the later chunk to `own`
  // proves.
  for (const end of ['closeWrite', 'keepWrite', 'abortWrite'] as const)
    await given(store[end](own.id));
  await store.closeAllWriters();
  expect(await codeOf(store.writeChunk(page.id, bytes('x')))).toBe('FileWriteError');
  // The 4 bytes of 'kept' outlive their writer, so that a later page can resume from them.
  expect(await given(store.partialSize('page'))).toBe(4);
  await given(store.writeChunk(own.id, bytes('night'), 'overnight'));
  await given(store.closeWrite(own.id, 'overnight'));
  expect(await textOf('own')).toBe('night');
});

it('sweeps the parts that nobody goes on with, and cuts a part to what is known to be good', async () => {
  const part = async (path: string) => {
    const { id } = await given(store.openWrite(path));
    await given(store.writeChunk(id, new Uint8Array(100)));
    return id;
  };
  await given(store.keepWrite(await part('packs/A/b1')));
  await given(store.keepWrite(await part('packs/B/b2')));
  // Left open on purpose: a part that is being written must survive the sweep without being named.
  await part('packs/C/open');
  // One of three parts goes: b1 is named, C/open has a writer, and only b2 has neither. The path
  // that leads out of the root is skipped and doesn't fail the sweep.
  expect(await given(store.sweepPartials(['packs/A/b1', '../x']))).toBe(1);
  const sizes = ['packs/A/b1', 'packs/B/b2', 'packs/C/open'].map((path) =>
    given(store.partialSize(path)),
  );
  expect(await Promise.all(sizes)).toEqual([100, 0, 100]);

  const cut = (count: number) => store.truncatePartial('packs/A/b1', count);
  // The awaits run one after the other on the same part: 200 leaves its 100 bytes, 40 cuts it, and
  // 60 can't make it grow again.
  expect([await given(cut(200)), await given(cut(40)), await given(cut(60))]).toEqual([
    100, 40, 40,
  ]);
  expect(await codeOf(cut(-1))).toBe('RangeError');
});

it.skipIf(process.platform !== 'linux' || process.getuid?.() !== 0)(
  'leaves the old file whole when the disk is full',
  async () => {
    mkdirSync(root);
    // 100,000 bytes can't fit into 64 KiB, while the three bytes of 'old' do.
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=64k', 'tmpfs', root]);
    try {
      await given(store.write('notes', bytes('old')));
      expect(await store.write('notes', new Uint8Array(100_000))).toMatchObject({
        code: 'FileWriteError',
        message: expect.stringContaining('no space left'),
      });
      const { id } = await given(store.openWrite('notes'));
      expect(await codeOf(store.writeChunk(id, new Uint8Array(100_000)))).toBe('FileWriteError');
      // Neither failure leaves a part behind, and the failed chunk needs no `abortWrite` for that.
      expect([await textOf('notes'), readdirSync(root)]).toEqual(['old', ['notes']]);
    } finally {
      // Has to happen before `afterEach`, which can't remove a folder that something is still
      // mounted on.
      execFileSync('umount', [root]);
    }
  },
);
