/*
 * Runs an end-to-end check of the chart store through a real page and turns the outcome into an
 * exit code. Control runs from clearing old files, through loading the page and polling its global
 * until a well-formed report stands there, to the core process reading the written file itself, so
 * the page's word is not the only evidence. The verdict is then a plain comparison of values that
 * touches neither page nor disk. The lines of a passed run are built only after that comparison
 * has found nothing wrong.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { ShellPage } from '../../shell/shell.ts';
import type { DesktopFiles } from '../chart-store/files.ts';
import { ORIGIN } from '../pages/client-surfaces.ts';
import { detail } from './findings.ts';
import {
  DOOMED_PATH,
  hex,
  isVerifyReport,
  PACK_STORE_PORT,
  PATH,
  REPORT_GLOBAL,
  type VerifyReport,
} from './verify-report.ts';

/**
 * The time starts when reportOf is called, after the page load has been awaited, so a slow load
 * does not use it up.
 */
const REPORT_MS = 15_000;
const LOOK_MS = 50;

/** A file that the page wrote, as the core process finds it. */
interface Found {
  /**
   * The absolute path, which is printed when the run passes.
   */
  file: string;
  hex: string;
}

/**
 * Lets the verify page use the chart store and a pretended store of chart packs, and checks what it
 * reports against the disk. Answers the exit code.
 */
export async function runVerification(
  page: ShellPage,
  files: DesktopFiles,
  packStore: string,
): Promise<number> {
  try {
    // A file left by an earlier run would otherwise pass for one that this page wrote, or for one
    // that it failed to remove.
    for (const path of [PATH, DOOMED_PATH]) await files.remove(path);
    const { port } = new URL(packStore);
    await page.load(`${ORIGIN}/_desktop/verify.html?${PACK_STORE_PORT}=${port}`);
    const report = await reportOf(page);
    // Printed before the checks, so it also shows a report that then fails them. A report whose
    // status is not ok has already thrown in reportOf and does not get here.
    if (process.env.ZAVO_VERIFY_DEBUG) console.log(`report:\n${JSON.stringify(report, null, 2)}`);
    const found = await findOnDisk(report, files);
    // The removed file is looked up on disk here as well, because the page's own exists() answer
    // goes through the very store under test.
    const failure = verifyProblem(report, found, isOnDisk(files, report.removedPath));
    if (failure !== null) throw new Error(failure);
    console.log(['VERIFY PASSED', ...describeReport(report, found)].join('\n'));
    return 0;
  } catch (failure) {
    // A failed load, a missing report, an unreadable file and a failed check all end here, so the
    // caller gets 1 and not a rejected promise.
    console.error(`VERIFY FAILED: ${failureMessage(failure)}`);
    return 1;
  }
}

async function reportOf(page: ShellPage): Promise<VerifyReport> {
  // The wait stands in the loop's update part, so a continue passes through it too. The first look
  // comes at once, and 15,000 ms at 50 ms each leave room for 300 looks at most.
  for (const until = Date.now() + REPORT_MS; Date.now() < until; await sleep(LOOK_MS)) {
    const report = await page.run(`globalThis.${REPORT_GLOBAL}`);
    // Until the page sets its global the answer is undefined, which is no record. A report that
    // lacks a field or has one of another type also counts as not there yet.
    if (!isVerifyReport(report)) continue;
    // A page that knows it failed ends the wait at once, with its own reason instead of the
    // timeout's.
    if (report.status !== 'ok') throw new Error(report.detail);
    return report;
  }
  // The 15s is written out in the text and has to follow REPORT_MS when that changes.
  throw new Error('the page set no report within 15s — it did not run.');
}

async function findOnDisk({ path }: VerifyReport, files: DesktopFiles): Promise<Found> {
  // The store answers with a status here, so a refused path has to be turned into a throw for
  // runVerification to report it.
  const file = files.absolutePathFor(path);
  if (file.status === 'error') throw new Error(`main cannot resolve "${path}": ${file.message}`);
  // The new error names the place that was looked at and keeps the cause behind it.
  const bytes = await readFile(file.value).catch((failure: unknown) => {
    throw new Error(`nothing on disk at ${file.value} — ${failureMessage(failure)}`);
  });
  return { file: file.value, hex: hex(bytes) };
}

/** The file's place when it is there. */
function isOnDisk(files: DesktopFiles, path: string): string | null {
  // Unlike in findOnDisk, a path that does not resolve is no error here: it gives null, the same
  // as a file that is gone.
  const file = files.absolutePathFor(path);
  return file.status === 'ok' && existsSync(file.value) ? file.value : null;
}

/** The first thing that is not as it must be, or null. `survivor`: a removed file that is still there. */
export function verifyProblem(
  report: VerifyReport,
  found: Found,
  survivor: string | null,
): string | null {
  const { wroteHex, streamExpectedHex } = report;
  // Two hex digits make a byte, so digits 4 to 12 are the four bytes from offset 2. With
  // 5a41564f00ff7f80 written, that is 564f00ff.
  const range = wroteHex.slice(4, 12);
  // The last two bytes, 7f80 in the same example: what a read across the end must still give.
  const tail = wroteHex.slice(-4);
  const count = wroteHex.length / 2;
  // An empty digest would leave a gap in the message.
  const digest = (text: string) => text || '(nothing)';
  // The order matters, since only the first failure is told. The disk comes first because later
  // checks measure against wroteHex; a leftover streamed file comes before the mid-write check
  // that it would spoil; and r2Error comes before the statuses, which stay 0 when the request
  // never got through. Each message is built whether or not its check holds, so it must cope with
  // any value in the report.
  const checks: [holds: boolean, problem: string][] = [
    [found.hex === wroteHex, `disk holds ${found.hex}, renderer wrote ${wroteHex}`],
    [report.rangeHex === range, `readRange(2,4) gave ${report.rangeHex}, expected ${range}`],
    [
      report.clampedHex === tail,
      `a range past the end gave ${report.clampedHex}, expected the short read ${tail}`,
    ],
    [report.reportedSize === count, `size() said ${report.reportedSize}, wrote ${count} bytes`],
    [report.readBackHex === wroteHex, `read back ${report.readBackHex}, wrote ${wroteHex}`],
    [survivor === null, `${survivor} survived remove()`],
    [
      report.streamedHex === streamExpectedHex,
      `a streamed write landed ${report.streamedHex}, expected ${streamExpectedHex} — chunks are not accumulating, or a view was sent as its whole backing buffer`,
    ],
    [
      report.streamPathClear,
      'the streamed path was not clear before the write, so the mid-write visibility check would have measured a leftover file',
    ],
    [
      !report.visibleMidWrite,
      'the file was readable under its own name before close() — a half-arrived pack is visible to pack-reader, which is what the .part is for',
    ],
    [!report.existsAfterAbort, 'abort() left a file behind — a .part nothing will delete'],
    [
      report.nativeDigest !== '' && report.nativeDigest === report.webDigest,
      `digest() said ${digest(report.nativeDigest)} and the renderer's WebCrypto said ${digest(report.webDigest)}`,
    ],
    [
      !report.visibleAfterKeep,
      'keep() published the partial under the target name — a half-arrived pack is visible to pack-reader',
    ],
    [
      report.resumedFrom === 8,
      `an append open resumed from ${report.resumedFrom}, expected 8 — the .part was not found, or its length was misreported`,
    ],
    [
      report.rejoinedHex === streamExpectedHex,
      `a resumed write rejoined as ${report.rejoinedHex}, expected ${streamExpectedHex} — the second half did not land after the first`,
    ],
    [
      report.freeSpace !== null && report.freeSpace > 0,
      `freeSpace() returned ${report.freeSpace} — a build from this tree has the channel, so null means the bridge lost it`,
    ],
    [
      report.r2Error === '',
      `the renderer could not read the mock R2 — ${report.r2Error}\n  (a plain cross-origin GET is refused: the hook is not installed, or not on this host)`,
    ],
    [
      report.r2PlainStatus === 200 && report.r2PlainBody === '0123456789',
      `plain GET gave ${report.r2PlainStatus} "${report.r2PlainBody}"`,
    ],
    [
      report.r2RangedStatus === 206,
      `the ranged GET gave ${report.r2RangedStatus} — the preflight rewrite did not take, so a RESUME cannot ask for a Range`,
    ],
    [
      report.r2ContentRange === 'bytes 5-9/10' && report.r2RangedBody === '56789',
      `206 but Content-Range read as ${report.r2ContentRange} and body "${report.r2RangedBody}" — Expose-Headers is missing Content-Range, and the client would refuse every resume`,
    ],
    [report.r2UnexposedHidden, 'the page could read X-Mock-Secret — the expose list is a wildcard'],
    [
      report.missingErrorName === 'NotFoundError',
      `reading a missing file gave "${report.missingErrorName}", expected NotFoundError`,
    ],
    [report.traversalRefused, 'a path that leads out of the chart store was NOT REFUSED'],
    [
      !report.existsAfterRemove,
      `exists() was still true after remove() of "${report.removedPath}"`,
    ],
  ];
  // When every check holds, find gives undefined and the answer is null.
  return checks.find(([holds]) => !holds)?.[1] ?? null;
}

/**
 * Call it only after verifyProblem has answered null. Several lines state a result as fixed text,
 * such as the refused traversal, the equal digests and the pause at 8, and are true only then.
 */
function describeReport(report: VerifyReport, found: Found): string[] {
  const { freeSpace } = report;
  // Decimal gigabytes: 123,456,789,012 bytes read as 123.5. The fallback to 0 is for the type, as
  // a null has already failed the checks.
  const gigabytes = ((freeSpace ?? 0) / 1_000_000_000).toFixed(1);
  return [
    detail('adapter', `${report.kind}   (resolved, not asserted by the page)`),
    detail('logical path', report.path),
    detail('on disk at', found.file),
    detail('bytes', `${found.hex}  (${found.hex.length / 2} bytes, read by the MAIN process)`),
    detail('read back', `${report.readBackHex}  (by the RENDERER, through the adapter)`),
    detail('missing file', `${report.missingErrorName}  (the name came through the bridge intact)`),
    detail('traversal', 'refused'),
    detail('after remove', `exists=${report.existsAfterRemove}`),
    detail(
      'readRange(2,4)',
      `${report.rangeHex}  ·  past-the-end ${report.clampedHex}  ·  size ${report.reportedSize}`,
    ),
    detail('streamed', `${report.streamedHex}  (${report.streamedHex.length / 2} bytes, chunked)`),
    detail(
      'mid-write',
      `visible=${report.visibleMidWrite}  ·  after abort exists=${report.existsAfterAbort}`,
    ),
    detail('digest', report.nativeDigest),
    detail('', "the main process's digest equals the renderer's"),
    detail('freeSpace', `${freeSpace} bytes  (${gigabytes} GB on this volume)`),
    detail(
      'r2 cors hook',
      `plain ${report.r2PlainStatus} "${report.r2PlainBody}"  ·  ranged ${report.r2RangedStatus} ${report.r2ContentRange} "${report.r2RangedBody}"  ·  unexposed hidden=${report.r2UnexposedHidden}`,
    ),
    detail('resume', `paused at 8 · .part invisible · continued from ${report.resumedFrom}`),
    detail('', `rejoined ${report.rejoinedHex}`),
  ];
}
