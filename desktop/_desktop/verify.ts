import type { Bytes } from '../../src/site/storage/file-store.ts';
import { hostPlatform } from '../../src/site/storage/host-platform.ts';
import {
  ABORTED_PATH,
  BYTES,
  DOOMED_PATH,
  ESCAPING_PATH,
  failedReport,
  hex,
  MISSING_PATH,
  PACK_STORE_PORT,
  PATH,
  REPORT_GLOBAL,
  RESUME_PATH,
  STREAM_BYTES,
  STREAM_PATH,
  type VerifyReport,
} from '../src/self-check/verify-report.ts';

/**
 * Uses the chart store as the chart client does, through its platform, and leaves a report that the
 * core process compares with what is on the disk.
 */

const { files, kind } = hostPlatform;

void run()
  .catch((failure: unknown) => {
    write(`FAILED: ${failure}`);
    return failedReport(nameAndMessage(failure));
  })
  .then((report) => Reflect.set(globalThis, REPORT_GLOBAL, report));

async function run(): Promise<VerifyReport> {
  write(`adapter: ${kind}`);
  const whole = await useWholeFiles();
  const report: VerifyReport = {
    ...failedReport(''),
    ...whole,
    ...(await streamFile()),
    ...(await resumeFile()),
    freeSpace: await files.freeSpace(),
    ...(await readPackStore()),
    kind,
    status: whole.existed ? 'ok' : 'error',
    detail: whole.existed ? '' : 'exists() was false immediately after a successful write',
  };
  for (const [name, value] of Object.entries(report)) write(`${name}: ${value}`);
  write("done — see the terminal for the main process's independent check");
  return report;
}

async function useWholeFiles() {
  await files.write(PATH, BYTES);
  const found = {
    wroteHex: hex(BYTES),
    readBackHex: hex(await files.read(PATH)),
    existed: await files.exists(PATH),
    rangeHex: hex(await files.readRange(PATH, 2, 4)),
    clampedHex: hex(await files.readRange(PATH, 6, 100)),
    reportedSize: await files.size(PATH),
    missingErrorName: await files.read(MISSING_PATH).then(() => 'NO ERROR AT ALL', nameOf),
    traversalRefused: await files.write(ESCAPING_PATH, BYTES).then(
      () => false,
      () => true,
    ),
  };
  await files.write(DOOMED_PATH, BYTES);
  await files.remove(DOOMED_PATH);
  return { ...found, existsAfterRemove: await files.exists(DOOMED_PATH) };
}

async function streamFile() {
  await files.remove(STREAM_PATH);
  await files.remove(ABORTED_PATH);
  const streamPathClear = !(await files.exists(STREAM_PATH));
  const writer = await files.openWrite(STREAM_PATH);
  // Views of one buffer: each must arrive as its own bytes only.
  for (let at = 0; at < STREAM_BYTES.length; at += 3)
    await writer.write(STREAM_BYTES.subarray(at, at + 3));
  const visibleMidWrite = await files.exists(STREAM_PATH);
  await writer.close();

  const aborted = await files.openWrite(ABORTED_PATH);
  await aborted.write(STREAM_BYTES);
  await aborted.abort();
  return {
    streamPathClear,
    visibleMidWrite,
    streamedHex: hex(await files.read(STREAM_PATH)),
    nativeDigest: await files.digest(STREAM_PATH),
    webDigest: await digestOf(STREAM_BYTES),
    existsAfterAbort: await files.exists(ABORTED_PATH),
  };
}

async function resumeFile() {
  await files.remove(RESUME_PATH);
  const first = await files.openWrite(RESUME_PATH);
  await first.write(STREAM_BYTES.subarray(0, 8));
  await first.keep();
  const visibleAfterKeep = await files.exists(RESUME_PATH);
  const second = await files.openWrite(RESUME_PATH, { append: true });
  await second.write(STREAM_BYTES.subarray(8));
  await second.close();
  return {
    visibleAfterKeep,
    resumedFrom: second.startedAt,
    rejoinedHex: hex(await files.read(RESUME_PATH)),
  };
}

/** The core process makes the store's answers readable; without that both requests fail. */
async function readPackStore(): Promise<Partial<VerifyReport>> {
  const port = new URLSearchParams(location.search).get(PACK_STORE_PORT) ?? '0';
  const address = `http://127.0.0.1:${port}/probe`;
  try {
    const plain = await fetch(address);
    const ranged = await fetch(address, { headers: { Range: 'bytes=5-' } });
    return {
      r2PlainStatus: plain.status,
      r2PlainBody: await plain.text(),
      r2UnexposedHidden: !plain.headers.has('X-Mock-Secret'),
      r2RangedStatus: ranged.status,
      r2ContentRange: ranged.headers.get('Content-Range'),
      r2RangedBody: await ranged.text(),
      r2Error: '',
    };
  } catch (failure) {
    return { r2Error: nameAndMessage(failure) };
  }
}

const digestOf = async (bytes: Bytes): Promise<string> =>
  hex(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)));

const nameOf = (failure: unknown): string =>
  failure instanceof Error ? failure.name : String(failure);
const nameAndMessage = (failure: unknown): string =>
  failure instanceof Error ? `${failure.name}: ${failure.message}` : String(failure);

function write(line: string): void {
  document.getElementById('findings')?.append(`${line}\n`);
}
