/*
 * Tests what a launch learns about the one before it from the session mark and the two log files,
 * which each test writes into a fresh folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { writeMark } from './last-session.ts';
import { readPreviousSession } from './launch-record.ts';

/**
 * 32 hex digits, the form in which readMark accepts a boot id.
 */
const BOOT = 'a'.repeat(32);
let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'launch-'));
});
afterEach(() => rmSync(dir, { recursive: true }));
/**
 * The lines are joined without a final line break, so a test passes an empty last one to get it.
 */
const put = (name: string, ...lines: string[]) => writeFileSync(join(dir, name), lines.join('\n'));

it('finds nothing at the first launch', () => {
  expect(readPreviousSession(dir, BOOT)).toEqual({ sentence: null, lastLine: null, bootId: null });
});

it('takes no line of this launch for one of the last', () => {
  // The newer log holds only a line of this very process, so the search must go on to the older
  // one.
  put('dudariva.log', `t ${process.pid} [profile] moved home`, '');
  put(
    'dudariva.1.log',
    `t 5 [launch] machine: boot ${BOOT}, up 1 s`,
    't 5 [quit] process exit 0',
    '',
  );
  expect(readPreviousSession(dir, BOOT)).toEqual({
    sentence: null,
    lastLine: 't 5 [quit] process exit 0',
    bootId: BOOT,
  });
});

it('quotes the last line of a session that never quit, in whichever file it stands', () => {
  // Linux hands out no process number this high, so the marked session cannot pass for one still
  // running.
  const mark = { pid: 99_999_999, version: '1', startedAt: 'then', bootId: null };
  put('session.json', writeMark(mark));
  put('dudariva.log', 't 7 [launch] other', '');
  put('dudariva.1.log', 't 99999999 [feed] last words', '');
  expect(readPreviousSession(dir, BOOT)).toEqual({
    sentence:
      'the previous session (pid 99999999, 1, started then) ended WITHOUT A QUIT — no will-quit ran; its last line: t 99999999 [feed] last words',
    lastLine: 't 99999999 [feed] last words',
    bootId: null,
  });
});
