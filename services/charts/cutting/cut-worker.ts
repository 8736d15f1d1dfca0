import { parentPort, workerData } from 'node:worker_threads';
import { type Share, TileCutter } from '../../../tiling/cut.ts';
import { VECTOR_SETS } from '../../../tiling/tile-sets.ts';
import { readAllFeatures } from './all-features.ts';

/** What a worker is started with: all features, of which it cuts its share. */
export interface CutOrder {
  featureFiles: string[];
  share: Share;
}

/** The tiles of one set that a worker cut, laid end to end. */
export interface TileBatch {
  set: string;
  ids: Float64Array<ArrayBuffer>;
  runs: Float64Array<ArrayBuffer>;
  ends: Float64Array<ArrayBuffer>;
  bytes: Uint8Array<ArrayBuffer>;
}

const { featureFiles, share } = workerData as CutOrder;
const features = await readAllFeatures(featureFiles);
for (const plan of VECTOR_SETS) {
  const held = features.filter((feature) => plan.holds(feature.class));
  const tiles = [...new TileCutter(held, plan).all(share)];
  let end = 0;
  const ends = Float64Array.from(tiles, ({ data }) => {
    end += data.length;
    return end;
  });
  const bytes = new Uint8Array(end);
  tiles.forEach(({ data }, i) => {
    bytes.set(data, ends[i]! - data.length);
  });
  const batch: TileBatch = {
    set: plan.id,
    ids: Float64Array.from(tiles, ({ id }) => id),
    runs: Float64Array.from(tiles, ({ run }) => run),
    ends,
    bytes,
  };
  const parts = [batch.ids, batch.runs, batch.ends, batch.bytes];
  parentPort?.postMessage(
    batch,
    parts.map(({ buffer }) => buffer),
  );
}
