/*
 * Checks the log against real files in a temporary folder, with a clock that the tests move by
 * hand and a fixed process number. Most write through an AppLog and read the file back, without
 * stamps where only the text matters; the last one reads the end of a ready-made file.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppLog, type AppLogOptions, teeConsole } from './app-log.ts';
import { lastLineIn, lastLineOf, readTail } from './log-tail.ts';

let dir: string;
let now: number;
beforeEach(() => {
  // The inner folder does not exist yet, so the log has to make it; cleaning up removes its
  // parent.
  dir = join(mkdtempSync(join(tmpdir(), 'log-')), 'logs');
  now = Date.parse('2026-05-01T12:00:00Z');
});
afterEach(() => rmSync(join(dir, '..'), { recursive: true }));

/**
 * Reads the variable at each call, so changing now moves the clock of a log already made.
 */
const make = (options: AppLogOptions = {}) => new AppLog({ now: () => now, pid: 7, ...options });
const read = (name = 'dudariva.log') => readFileSync(join(dir, name), 'utf8');
/** The lines without their stamps. */
const lines = () =>
  read()
    .trimEnd()
    .split('\n')
    .map((line) => line.replace(/^\S+ /, ''));

it('writes so many lines a minute, then how many it dropped', () => {
  const log = make();
  log.open(dir);
  for (let count = 1; count <= 150; count += 1) log.write('page', String(count));
  expect(lines()).toHaveLength(120);
  // A minute later the limit starts afresh, and the 30 lines lost of 150 are reported ahead of the
  // new one.
  now += 60_000;
  log.write('page', 'next');
  expect(lines().slice(119)).toEqual([
    '7 [page] 120',
    '7 [log] 30 lines dropped — more than 120 in a minute',
    '7 [page] next',
  ]);
  // A computer without a clock of its own may learn that it is earlier.
  for (let count = 0; count < 150; count += 1) log.write('page', 'x');
  // The limit is used up again, then the clock falls back an hour; writing must not wait for it to
  // catch up.
  now -= 3_600_000;
  log.write('page', 'earlier');
  expect(lines().at(-1)).toBe('7 [page] earlier');
});

it('holds the first lines until it knows its folder', () => {
  // A high rate leaves the holding limit as the only one at work: the first 200 of 250 lines
  // survive.
  const log = make({ rate: { lines: 1000, ms: 60_000 } });
  for (let count = 1; count <= 250; count += 1) log.write('héllo world!', String(count));
  now += 5000;
  log.open(dir);
  expect(lines()).toHaveLength(200);
  expect(lines()[199]).toBe('7 [hlloworld] 200');
  // The stamp tells when the line was written, not when the folder became known.
  expect(Date.parse(read().split(' ')[0]!)).toBe(now - 5000);

  const other = make();
  other.write('launch', 'never seen');
  other.discard();
  other.open(dir);
  expect(lines()).toHaveLength(200);
});

it('turns the file over before it grows too long', () => {
  mkdirSync(dir);
  writeFileSync(join(dir, 'dudariva.log'), 'x'.repeat(990));
  writeFileSync(join(dir, 'dudariva.1.log'), 'older');
  const log = make({ maxBytes: 1000 });
  log.open(dir);
  // Any line would pass 1000 bytes after 990, so the full file replaces the older one. An empty
  // tag becomes "log".
  log.write('', 'first');
  expect(read('dudariva.1.log')).toBe('x'.repeat(990));
  expect(lines()).toEqual(['7 [log] first']);
});

it('makes its folder again, and reports a disk that takes nothing once', () => {
  const failures: unknown[] = [];
  const log = make({ onFailure: (failure) => failures.push(failure) });
  log.open(dir);
  rmSync(dir, { recursive: true });
  log.write('a', 'again');
  expect(lines()).toEqual(['7 [a] again']);
  rmSync(dir, { recursive: true });
  // A file where the folder belongs makes each write fail, yet ten failures give one report.
  writeFileSync(dir, 'a file in its place');
  for (let count = 0; count < 10; count += 1) log.write('a', 'lost');
  expect(failures).toHaveLength(1);
});

it('copies the console, and never fails it', () => {
  const target = { log: vi.fn(), warn: vi.fn(), error: vi.fn() };
  // Kept before teeConsole replaces the method, to show that the original is still called.
  const { log: own } = target;
  const log = make();
  teeConsole(log, target);
  log.open(dir);
  target.log('untagged');
  target.log('[launch] x');
  target.error('oh');
  target.log({
    toJSON() {
      throw new Error('no');
    },
    toString() {
      throw new Error('no');
    },
  });
  expect(own).toHaveBeenCalledTimes(3);
  // The untagged line stays out of the file, while an error gets a tag of its own.
  expect(lines()).toEqual(['7 [launch] x', '7 [error] oh']);
});

it('reads the end of a log', () => {
  mkdirSync(dir);
  const text = '1 4 [a] one\n2 45 [a] two\n3 4 [a] three\n\n';
  writeFileSync(join(dir, 'dudariva.log'), text);
  expect(readTail(join(dir, 'dudariva.log'), 15)).toBe('3 4 [a] three\n\n');
  expect(readTail(join(dir, 'none'))).toBe('');
  expect(lastLineIn(text)).toBe('3 4 [a] three');
  // The number is matched as a whole second field: 45 finds its line, and 5 finds none.
  expect(lastLineOf(text, 45)).toBe('2 45 [a] two');
  expect(lastLineOf(text, 5)).toBeNull();
});
