import { parentPort, workerData } from 'node:worker_threads';
import type { ChartBuild } from '../chart-build.ts';
import { ChartContents } from '../chart-contents.ts';
import { AlikeFiles } from './alike-files.ts';
import { type Share, servedTiles } from './served-files.ts';

export interface PublishWorkerData {
  build: ChartBuild;
  folder: string;
  before: string;
  share: Share;
}

const TOLD_AT_ONCE = 1000;

const { build, folder, before, share } = workerData as PublishWorkerData;
const contents = await ChartContents.open(build);
const files = new AlikeFiles(folder, before);
let written = 0;
for await (const [path, bytes] of servedTiles(contents, share)) {
  files.add(path, bytes);
  // What everybody may see of a tile comes right after it.
  if (!path.startsWith('v1/tiles/')) continue;
  written += 1;
  if (written % TOLD_AT_ONCE === 0) parentPort?.postMessage(TOLD_AT_ONCE);
}
await contents.close();
