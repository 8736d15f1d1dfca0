import { isRecord } from '../../../src/lib/unknown-values.ts';

// What the verify page did with the chart store, as it tells the core process.

export const PATH = 'spike/hello.bin';
export const DOOMED_PATH = 'spike/doomed.bin';
export const STREAM_PATH = 'spike/streamed.bin';
export const ABORTED_PATH = 'spike/aborted.bin';
export const RESUME_PATH = 'spike/resumed.bin';
export const MISSING_PATH = 'spike/definitely-absent.bin';
export const ESCAPING_PATH = '../escaped.bin';

/** "ZAVO", and bytes that a text would not survive. */
export const BYTES = Uint8Array.of(0x5a, 0x41, 0x56, 0x4f, 0x00, 0xff, 0x7f, 0x80);
export const STREAM_BYTES = Uint8Array.of(...BYTES, 1, 2, 3, 4, 5, 6, 7);

export const hex = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');

/** The page's global that holds the report. */
export const REPORT_GLOBAL = '__zavoVerify';

/** The query value that names the port of the pretended pack store. */
export const PACK_STORE_PORT = 'r2mock';

export type VerifyReport = ReturnType<typeof failedReport>;

/** A report in which everything has gone wrong. */
export const failedReport = (detail: string) => ({
  status: 'error' as 'ok' | 'error',
  detail,
  kind: 'unknown',
  path: PATH,
  removedPath: DOOMED_PATH,
  wroteHex: '',
  readBackHex: '',
  missingErrorName: '',
  traversalRefused: false,
  existsAfterRemove: true,
  rangeHex: '',
  clampedHex: '',
  reportedSize: -1,
  streamedHex: '',
  streamExpectedHex: hex(STREAM_BYTES),
  visibleMidWrite: true,
  streamPathClear: false,
  nativeDigest: '',
  webDigest: '',
  existsAfterAbort: true,
  freeSpace: null as number | null,
  r2PlainStatus: 0,
  r2PlainBody: '',
  r2RangedStatus: 0,
  r2ContentRange: null as string | null,
  r2RangedBody: '',
  r2UnexposedHidden: false,
  r2Error: 'not reached',
  resumedFrom: -1,
  rejoinedHex: '',
  visibleAfterKeep: true,
});

export function isVerifyReport(value: unknown): value is VerifyReport {
  if (!isRecord(value)) return false;
  return Object.entries(failedReport('')).every(([name, failed]) => {
    const given = value[name];
    return failed === null ? given !== undefined : typeof given === typeof failed;
  });
}
