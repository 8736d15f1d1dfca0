/*
 * Builds a small catalogue and the device states around it for tests of the offline choices. The
 * catalogue is written in the service's own form and goes through the real reader and the real
 * choice builder when the module loads, so a fault in either shows up at import. The helpers below
 * fill in ordinary values for packs, jobs and devices, and a test overrides only what it cares
 * about.
 */
import type {
  OvernightPageJob,
  OvernightPageSnapshot,
} from '../../desktop-bridge/overnight-jobs.ts';
import { newPackRecord, type PackRecord } from '../tiles/packs/pack-record.ts';
import { buildOfflineChoices } from './choices/choices.ts';
import type { DeviceState } from './choices/readiness.ts';
import { readCatalogue } from './service/catalogue-format.ts';

const outlineOf = (region: string) => ({
  schema: 'zavo.offline-outline/1',
  href: `/v1/regions/${region}/outline`,
  bytes: 10,
  sha256: 'a'.repeat(64),
  bbox: null,
  cell_count: 1,
  cells_without_coverage: 0,
});

/**
 * The source is what stands before the first hyphen, so 'ENC-bay' gives 'ENC'. Fields in the last
 * argument win over the ordinary ones.
 */
const bundle = (id: string, area: string | null, more: object = {}) => ({
  bundle: id,
  source: id.split('-')[0],
  kind: area ? 'area' : 'producer',
  area,
  build_id: 'b1',
  formats: { mbtiles: { bytes: 9e6 }, pmtiles: { bytes: 8e6 } },
  outline: outlineOf(id),
  ...more,
});

/**
 * Sizes match the ordinary bundles: three members give 27e6 bytes as mbtiles and 24e6 as pmtiles.
 */
const area = (id: string, members: string[], more: object = {}) => ({
  area: id,
  name: id.toUpperCase(),
  group: 'us-merrow-coast',
  members,
  bytes: { mbtiles: 9e6 * members.length, pmtiles: 8e6 * members.length },
  outlines: members.map(outlineOf),
  ...more,
});

/** Charts and land as wholes; three areas in one group, and one alone. */
export const SENT_CATALOGUE = {
  regions: [],
  bundles: [
    bundle('ENC', null, { cells: { total: 9 } }),
    bundle('ZAVO_LAND', null),
    bundle('ENC-bay', 'bay', { cells: { total: 3, partial: 1 } }),
    bundle('IENC-bay', 'bay', { cells: { total: 2 } }),
    bundle('ZAVO_LAND-bay', 'bay', { cells: { total: 5 } }),
    bundle('ENC-cape', 'cape'),
    bundle('ENC-spit', 'spit', { formats: { mbtiles: { bytes: 9e6 } } }),
    bundle('ENC-isle', 'isle'),
  ],
  areas: [
    area('bay', ['ENC-bay', 'IENC-bay', 'ZAVO_LAND-bay'], {
      outlines: ['ENC-bay', 'ZAVO_LAND-bay'].map(outlineOf),
    }),
    area('cape', ['ENC-cape']),
    area('spit', ['ENC-spit']),
    area('isle', ['ENC-isle'], { group: null }),
    area('lost', ['ENC-nowhere']),
  ],
};

/**
 * Some entries are uneven on purpose of coverage: 'spit' has a bundle without pmtiles, 'bay' has
 * outlines for two of its three members, and 'lost' names a member that no bundle provides.
 */
export const CATALOGUE = readCatalogue(SENT_CATALOGUE);

export const CHOICES = buildOfflineChoices(CATALOGUE);

/**
 * An unknown id gives undefined in spite of the type, so a misspelt one fails only where the
 * result is used.
 */
export const choice = (id: string) => CHOICES.find((each) => each.id === id)!;

/**
 * Agrees with the catalogue in build 'b1' and in the pmtiles size of 8e6, so it counts as up to
 * date unless changed.
 */
export const packOf = (region: string, change: Partial<PackRecord> = {}): PackRecord => ({
  ...newPackRecord(
    {
      region,
      buildId: 'b1',
      buildTag: 'b1',
      format: 'pmtiles',
      expectedBytes: 8e6,
      expectedSha256: 'a',
    },
    0,
  ),
  state: 'ready',
  ...change,
});

/**
 * A quarter is on disk, 2e6 of 8e6 bytes, unless a test says otherwise.
 */
export const jobOf = (
  bundle: string,
  phase: OvernightPageJob['phase'],
  change: Partial<OvernightPageJob> = {},
): OvernightPageJob => ({
  id: `u::${bundle}`,
  userId: 'u',
  bundle,
  format: 'pmtiles',
  phase,
  buildId: null,
  path: null,
  expectedBytes: 8e6,
  bytesOnDisk: 2e6,
  note: null,
  ...change,
});

export const nightWith = (...jobs: OvernightPageJob[]): OvernightPageSnapshot => ({
  jobs,
  window: null,
  onBattery: false,
  online: true,
  metered: false,
  appAttached: true,
});

/**
 * The sets are made anew for each call, so tests don't share them.
 */
export const device = (change: Partial<DeviceState> = {}): DeviceState => ({
  userId: 'u',
  packs: [],
  packsBefore: new Set(),
  underWay: new Set<string>(),
  overnight: null,
  ...change,
});
