/*
 * Tests the pruning of crash reports in two steps: first the bare choice of what goes, on made-up
 * lists, then the removal itself in a temporary folder. Both pass in their own time, so the real
 * clock plays no part.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { describeCrashDumps, pruneCrashDumps, reportsToPrune } from './crash-dumps.ts';

const MB = 1024 * 1024;
const DAY = 86_400_000;
const now = 1000 * DAY;
const report = (daysOld: number, size: number) => ({
  id: '',
  path: '',
  size,
  mtimeMs: now - daysOld * DAY,
});

// Lists stand newest first, as reportsToPrune expects. In the second case 40 and 40 MB pass the
// limit of 64 at the second report, and the one-byte report after it goes too.
it.each([
  ['too many', Array.from({ length: 25 }, () => report(0, MB)), 5],
  ['too much', [report(0, 40 * MB), report(0, 40 * MB), report(0, 1)], 2],
  ['too old, with all older ones', [report(1, 1), report(100, 1), report(101, 1)], 2],
  ['the newest always stays', [report(200, 99 * MB)], 0],
])('removes crash reports: %s', (_, reports, removed) => {
  // slice(-0) would give the whole list, hence the separate case for none.
  expect(reportsToPrune(reports, now)).toEqual(removed === 0 ? [] : reports.slice(-removed));
});

it('removes a report with all that belongs to it, and nothing else', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dumps-'));
  expect(describeCrashDumps(folder)).toBe(`crash dumps: none in ${folder}`);
  const id = (digit: number) => `00000000-0000-0000-0000-00000000000${digit}`;
  for (const digit of [1, 2]) {
    mkdirSync(join(folder, 'attachments', id(digit)), { recursive: true });
    mkdirSync(join(folder, 'pending'), { recursive: true });
    for (const name of [`${id(digit)}.dmp`, `${id(digit)}.meta`]) {
      writeFileSync(join(folder, 'pending', name), 'x');
      // utimesSync takes seconds, so report 2 is the newer one, at 200 s or 00:03:20.
      utimesSync(join(folder, 'pending', name), digit * 100, digit * 100);
    }
  }
  // Its name holds no id, so it is neither counted nor removed.
  writeFileSync(join(folder, 'pending', 'notes.dmp'), 'x');
  // On day 95 both reports are past 90 days, yet the newest stays.
  expect(pruneCrashDumps(folder, 95 * DAY)).toEqual({ kept: 1, removed: 1 });
  const stays = (path: string) => existsSync(join(folder, path));
  expect([1, 2].map((digit) => stays(`pending/${id(digit)}.meta`))).toEqual([false, true]);
  expect([1, 2].map((digit) => stays(`attachments/${id(digit)}`))).toEqual([false, true]);
  expect(stays('pending/notes.dmp')).toBe(true);
  expect(describeCrashDumps(folder)).toBe(
    `crash dumps: 1 in ${folder}, newest 1970-01-01T00:03:20.000Z`,
  );
  rmSync(folder, { recursive: true });
});
