/*
 * Checks the judgements behind the self-check runs without opening a window: the verdict on a
 * store report, the verdict on a page probe, and the choice of one check from the arguments. Each
 * group starts from sample data that passes and spoils parts of it, so a failure can be traced to
 * the part that was changed.
 */
import { expect, it } from 'vitest';
import {
  isReadyToJudge,
  judgeSurface,
  type SurfaceProbe,
  wantsChart,
} from '../pages/client-surfaces.ts';
import { selfCheckIn } from './self-check.ts';
import { verifyProblem } from './verify.ts';
import { BYTES, failedReport, hex, STREAM_BYTES, type VerifyReport } from './verify-report.ts';

const WHOLE = hex(BYTES);
const STREAMED = hex(STREAM_BYTES);
/**
 * Starts from a failed report and overwrites it with good values, so the fields not named here
 * keep what failedReport gives them.
 */
const SOUND: VerifyReport = {
  ...failedReport(''),
  status: 'ok',
  kind: 'desktop',
  wroteHex: WHOLE,
  readBackHex: WHOLE,
  reportedSize: 8,
  rangeHex: '564f00ff',
  clampedHex: '7f80',
  missingErrorName: 'NotFoundError',
  traversalRefused: true,
  existsAfterRemove: false,
  streamPathClear: true,
  visibleMidWrite: false,
  streamedHex: STREAMED,
  nativeDigest: 'ab',
  webDigest: 'ab',
  existsAfterAbort: false,
  visibleAfterKeep: false,
  resumedFrom: 8,
  rejoinedHex: STREAMED,
  freeSpace: 1,
  r2Error: '',
  r2PlainStatus: 200,
  r2PlainBody: '0123456789',
  r2RangedStatus: 206,
  r2ContentRange: 'bytes 5-9/10',
  r2RangedBody: '56789',
  r2UnexposedHidden: true,
};
const FOUND = { file: '/charts/hello.bin', hex: WHOLE };

it('passes a sound store, and names each single thing that is not', () => {
  expect(verifyProblem(SOUND, FOUND, null)).toBeNull();
  expect(verifyProblem(SOUND, { ...FOUND, hex: '00' }, null)).toContain('disk holds 00');
  expect(verifyProblem(SOUND, FOUND, '/charts/x')).toBe('/charts/x survived remove()');
  // Spoils one field at a time and gathers the answers. A null among them would mean that some
  // spoiled field went unnoticed.
  const told = new Set<string | null>();
  // These fields are left out of the spoiling, so nothing is claimed here about a change in one of
  // them alone.
  const known = ['status', 'detail', 'kind', 'path', 'removedPath', 'streamExpectedHex'];
  for (const [name, failed] of Object.entries(failedReport('')))
    if (!known.includes(name)) told.add(verifyProblem({ ...SOUND, [name]: failed }, FOUND, null));
  expect(told).not.toContain(null);
  expect(told).toContain('a path that leads out of the chart store was NOT REFUSED');
});

/**
 * A probe of the sign-in page that passes when no chart is expected; the cases below are
 * variations of it.
 */
const GATE: SurfaceProbe = {
  title: '',
  mounted: true,
  path: '/signin',
  credit: '',
  authDisabled: false,
  disclaimerProse: true,
  disclaimerChart: false,
};
const CHART = { ...GATE, path: '/app/chart', credit: 'OFFICE', disclaimerChart: true };

// Readiness and faults are separate answers: a page can be ready to judge and still have faults,
// as the one without a backend shows, while one that isn't ready would be looked at again.
it.each([
  { what: 'the sign-in gate', probe: GATE, expected: false, ready: true, faults: [] },
  { what: 'the chart', probe: CHART, expected: true, ready: true, faults: [] },
  {
    what: 'the gate in place of the chart',
    probe: GATE,
    expected: true,
    ready: false,
    faults: ['never reached the chart'],
  },
  {
    what: 'a chart without its office',
    probe: { ...CHART, credit: '' },
    expected: false,
    ready: false,
    faults: ['HO credit'],
  },
  {
    what: 'another page, without a backend',
    probe: { ...GATE, path: '/x', authDisabled: true },
    expected: false,
    ready: true,
    faults: ['SIGN-IN IS DISABLED', 'opened /x'],
  },
  {
    what: 'an empty page',
    probe: { ...GATE, mounted: false, disclaimerProse: false },
    expected: false,
    ready: false,
    faults: ['did not mount', 'disclaimer'],
  },
])('judges $what', ({ probe, expected, ready, faults }) => {
  expect(isReadyToJudge(probe, expected)).toBe(ready);
  const found = judgeSurface(probe, expected);
  // Compares the whole list, so a fault too many, one too few or another order fails as well.
  expect(found).toEqual(faults.map((words) => expect.stringContaining(words)));
});

it('expects the chart only when it is told to', () => {
  // Unset, empty, "0" and "false" mean no, the last whatever its case and the spaces around it;
  // "yes" means that the chart is required.
  const settings = [undefined, '', ' FALSE ', '0', 'yes'];
  expect(settings.map(wantsChart)).toEqual([false, false, false, false, true]);
});

// The order of SELF_CHECKS decides and not that of the arguments: --verify stands first in both
// cases and yet loses. An argument that names no check gives null.
it('makes one check of several', () => {
  expect(selfCheckIn(['--verify', '--position'])).toBe('position');
  expect(selfCheckIn(['--verify', '--smoke'])).toBe('smoke');
  expect(selfCheckIn(['dudariva://chart'])).toBeNull();
});
