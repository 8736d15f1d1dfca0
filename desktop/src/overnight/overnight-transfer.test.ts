/*
 * Runs whole transfers against a real file store in a temporary folder, with a scripted `fetch` in
 * place of the network. Each run first lays down a part of a chosen size, then transfers over it
 * and reports the outcome, the ranges asked for, the part left behind and whether the finished
 * pack is right. The table covers server answers and broken lines; the tests after it cover
 * silence, an abort from outside and a path that the store refuses.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { DesktopFiles } from '../chart-store/files.ts';
import { type TransferOrder, transferBundle } from './overnight-transfer.ts';

const folder = mkdtempSync(join(tmpdir(), 'night-'));
afterAll(() => rmSync(folder, { recursive: true }));

const PATH = 'packs/bay/b1.pmtiles';
/**
 * Each byte equals its own position, so a piece written at the wrong place makes the comparison
 * with the finished file fail.
 */
const PACK = new Uint8Array(100).map((_, i) => i);
const SHORT = PACK.slice(0, 40);

/**
 * Without `from` the answer announces 100 bytes whatever the body holds, so with `SHORT` it acts
 * as a line that breaks after 40. With `from` it carries the range instead.
 */
const answer = (status: number, body: Uint8Array<ArrayBuffer> | null = null, from?: number) =>
  new Response(body, {
    status,
    headers:
      from === undefined
        ? { 'content-length': '100' }
        : { 'content-range': `bytes ${from}-99/100` },
  });
/**
 * An answer with status 200 whose length of 15 doesn't fit the 100-byte pack: success by status
 * alone must not be enough.
 */
const loginPage = () => new Response('<!doctype html>', { headers: { 'content-length': '15' } });

/** Runs one transfer over a part of so many bytes; tells how it ended and what is there. */
async function transfer(
  partBytes: number,
  answers: (Response | Error)[],
  change: Partial<TransferOrder> = {},
) {
  // A store of its own for each run, so no part is carried over from one case to the next.
  const files = new DesktopFiles(mkdtempSync(join(folder, 'store-')));
  const opened = await files.openWrite(PATH, false, 'overnight');
  const { id } = (opened as { value: { id: number } }).value;
  await files.writeChunk(
    id,
    new Uint8Array(partBytes).map((_, i) => i),
    'overnight',
  );
  // Keeps the part on disk and gives up the writer, which leaves the state that an earlier
  // interrupted transfer would.
  await files.keepWrite(id, 'overnight');
  const asked: (string | null)[] = [];
  const outcome = await transferBundle({
    url: 'https://p',
    path: PATH,
    resumeFrom: partBytes,
    expectedBytes: 100,
    files,
    signal: new AbortController().signal,
    fetch: async (_, init) => {
      asked.push(new Headers(init?.headers).get('range'));
      const next = answers.shift();
      if (next instanceof Response) return next;
      // A scripted error plays a failed connection. With the script used up, one request too many
      // fails as well and shows up as a wrong outcome.
      throw next ?? new Error('asked too often');
    },
    ...change,
  });
  const whole = await files.read(PATH);
  return {
    outcome,
    asked,
    part: ((await files.partialSize(PATH)) as { value: number }).value,
    isThere: whole.status === 'ok' && Buffer.from(whole.value).equals(PACK),
  };
}

const interrupted = (cause: string, bytesOnDisk: number) => ({
  outcome: { kind: 'interrupted', cause, bytesOnDisk },
});
/**
 * A string given to `stringMatching` is read as a pattern, hence the escaped brackets around the
 * status codes below.
 */
const refused = (message: string | RegExp, bytesOnDisk: number) => ({
  outcome: { kind: 'refused', message: expect.stringMatching(message), bytesOnDisk },
});
/**
 * The part is 0 because closing the writer turns it into the finished file.
 */
const done = { outcome: { kind: 'complete', bytesOnDisk: 100 }, isThere: true, part: 0 };

// The columns are the name, the bytes already there, the answers in order, and what is expected.
// After a 416 the null in `asked` is the second request, sent without a range.
it.each<[string, number, (Response | Error)[], object]>([
  [
    'goes on where the part ends',
    40,
    [answer(206, PACK.slice(40), 40)],
    { ...done, asked: ['bytes=40-'] },
  ],
  ['asks nobody for what is there', 100, [], { ...done, asked: [] }],
  ['starts anew when the part is too long', 120, [answer(200, PACK)], { ...done, asked: [null] }],
  ['starts anew when the whole file comes', 40, [answer(200, PACK)], done],
  [
    'starts anew when the range is refused',
    40,
    [answer(416), answer(200, PACK)],
    { ...done, asked: ['bytes=40-', null] },
  ],
  [
    'is refused a second time for good',
    40,
    [answer(416), answer(416)],
    refused('refused \\(416\\)', 40),
  ],
  [
    'tells an address that has run out',
    40,
    [answer(403)],
    { ...interrupted('expired', 40), part: 40 },
  ],
  ['waits for a busy server', 40, [answer(429)], { ...interrupted('network', 40), part: 40 }],
  [
    'gives up what is not there',
    40,
    [answer(404)],
    { ...refused('was refused \\(404\\)', 40), part: 40 },
  ],
  [
    'writes nothing that belongs elsewhere',
    ...([40, [answer(206, PACK, 30)]] as [number, Response[]]),
    { ...interrupted('network', 40), part: 40 },
  ],
  [
    'takes the login page of a network for a broken line',
    40,
    [loginPage()],
    { ...interrupted('network', 40), part: 40 },
  ],
  ['keeps nothing of such a page', 0, [loginPage()], { ...interrupted('network', 0), part: 0 }],
  [
    'keeps what came before the line went',
    0,
    [answer(200, SHORT)],
    { ...interrupted('network', 40), part: 40 },
  ],
  [
    'keeps the part when there is no line',
    40,
    [new TypeError('fetch failed')],
    { ...interrupted('network', 40), part: 40 },
  ],
  [
    'throws away what is too long',
    ...([0, [answer(200, new Uint8Array(101))]] as [number, Response[]]),
    { ...refused('sent 101 bytes of a 100-byte', 0), part: 0 },
  ],
])('%s', async (_, part, answers, expected) => {
  // Compares only the keys that a row names, so rows may leave out `asked` or `isThere`.
  expect(await transfer(part, answers)).toMatchObject(expected);
});

it('ends when nothing more comes, and when it is told to', async () => {
  // Sends 40 bytes and then neither closes nor fails, so only the stall timer can end the read.
  const silent = () => new Response(new ReadableStream({ start: (body) => body.enqueue(SHORT) }));
  expect(await transfer(0, [silent()], { stallMs: 30 })).toMatchObject({
    ...interrupted('stall', 40),
    part: 40,
  });
  const told = new AbortController();
  // Aborts from within the first progress report. The 40 bytes are written by then, so they must
  // be in the outcome and in the part.
  const onProgress = vi.fn(() => told.abort());
  const fetchUntilTold: typeof fetch = async (_, init) => {
    const body = new ReadableStream({
      start(stream) {
        stream.enqueue(SHORT);
        // A hand-made body knows nothing of the request's signal, so it has to fail by itself on
        // abort, as the body of a real `fetch` does.
        init?.signal?.addEventListener('abort', () => stream.error(init.signal?.reason));
      },
    });
    return new Response(body);
  };
  const ended = { signal: told.signal, onProgress, fetch: fetchUntilTold };
  expect(await transfer(0, [], ended)).toMatchObject({ ...interrupted('signal', 40), part: 40 });
  // A signal that is aborted beforehand fires no event any more; the transfer has to look at it
  // before asking, and `asked` stays empty.
  expect(await transfer(40, [], { signal: AbortSignal.abort() })).toMatchObject({
    ...interrupted('signal', 40),
    asked: [],
  });
});

it('says why the store refuses', async () => {
  // The part is prepared under the good path; only the transfer gets the bad one, so the refusal
  // comes from opening the writer.
  expect(await transfer(0, [], { path: '../out.pmtiles' })).toMatchObject(refused('plain', 0));
});
