/*
 * Writes one share of the tiles into the new folder, along with what is made of each for the
 * public, and closes the archives at the end.
 */
import { parentPort, workerData } from 'node:worker_threads';
import type { ChartBuild } from '../chart-build.ts';
import { ChartContents } from '../chart-contents.ts';
import { AlikeFiles } from './alike-files.ts';
import { type Share, servedTiles } from './served-files.ts';

export interface PublishWorkerData {
  build: ChartBuild;
  folder: string;
  /** Where the last charts were published. */
  before: string;
  /** What is made of a tile that hasn't changed is then as it was, too. */
  isSameVersion: boolean;
  share: Share;
}

const TOLD_AT_ONCE = 1000;

const { build, folder, before, isSameVersion, share } = workerData as PublishWorkerData;
const contents = await ChartContents.open(build);
const files = new AlikeFiles(folder, before);
let written = 0;
for await (const { path, bytes, open } of servedTiles(contents, share)) {
  // `add` comes first on purpose: were the two swapped, a tile would not be added at all when the
  // version differs.
  const isKnown = files.add(path, bytes) && isSameVersion;
  for (const { path, make } of open) {
    if (isKnown && files.keep(path)) continue;
    const shown = make();
    if (shown) files.add(path, shown);
  }
  written += 1;
  // Counts go out in full thousands, so of 2,500 tiles the last 500 are never told.
  if (written % TOLD_AT_ONCE === 0) parentPort?.postMessage(TOLD_AT_ONCE);
}
await contents.close();
