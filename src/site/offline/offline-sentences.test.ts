/*
 * Raw disk-full errors, worded by a browser or by the operating system, have to come out of
 * failureSentence as the plain out-of-room sentence.
 */
import { expect, it } from 'vitest';
import { failureSentence } from './offline-sentences.ts';

it.each([
  {
    who: 'a browser',
    message:
      "Failed to execute 'write' on 'FileSystemSyncAccessHandle': No space available for this operation",
  },
  { who: 'a system', message: 'ENOSPC: no space left on device, write' },
])('tells of a full disk in plain words, not in those of $who', ({ message }) => {
  expect(failureSentence({ kind: 'storage', message })).toMatch(/^This browser ran out of room/);
});
