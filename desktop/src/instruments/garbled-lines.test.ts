import { expect, it } from 'vitest';
import { everyReader } from './every-reader.fixture.ts';
import { PATIENCE_MS } from './feeds/feed-trial.fixture.ts';
import { garbledLines } from './garbled-lines.fixture.ts';

const CASES = 30_000;

it(
  'whatever arrives, nothing throws, nothing grows, and every place is on Earth',
  () => {
    let now = 1_000_000;
    const { frame, read, snapshots } = everyReader(() => now);
    const lines = garbledLines(20_270_101);
    const kinds = new Set<string>();
    for (let count = 0; count < CASES; count++) {
      now += 10;
      const { value: line } = lines.next();
      for (const part of [line, ...frame(`${line}\n`)]) {
        for (const found of read(part)) {
          kinds.add('kind' in found ? found.kind : 'fix');
          if (!('latitude' in found)) continue;
          const isOnEarth = Math.abs(found.latitude) <= 90 && Math.abs(found.longitude) <= 180;
          if (!isOnEarth) expect.fail(`${JSON.stringify(line)} gives ${JSON.stringify(found)}`);
        }
      }
    }
    // The lines are not so garbled that nothing gets through.
    expect([...kinds].sort()).toEqual(['fix', 'position', 'static']);
    for (const snapshot of snapshots()) {
      const listed = 'talkers' in snapshot ? snapshot.talkers : snapshot.sources;
      expect(listed.length).toBeLessThanOrEqual(64);
      expect(snapshot.rows.length).toBeLessThanOrEqual(400);
    }
  },
  PATIENCE_MS,
);
