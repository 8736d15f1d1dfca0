import * as v from 'valibot';
import type { QualityTier } from '../../../../src/instruments/position-fix/fix-sample.ts';
import { finite, place, readerOf, record } from '../../../../src/lib/schema.ts';

const QUALITY_TIERS = ['ordinary', 'degraded', 'unusable'] as const satisfies QualityTier[];
const LONGEST_HOST = 255;
const LONGEST_BASIS = 128;

const PAGE_POSITION = record({
  ...place,
  at: v.pipe(finite, v.gtValue(0)),
  courseDegreesTrue: v.nullable(finite),
  speedMps: v.nullable(finite),
  tier: v.picklist(QUALITY_TIERS),
  basis: v.nullable(v.pipe(v.string(), v.maxLength(LONGEST_BASIS))),
  held: v.boolean(),
});

/** The position that the chart page read from a Signal K server; null while it has none. */
const PAGE_FIX = v.pipe(
  record({
    v: v.literal(1),
    server: record({
      host: v.pipe(v.string(), v.nonEmpty(), v.maxLength(LONGEST_HOST)),
      port: v.pipe(finite, v.integer(), v.minValue(1), v.maxValue(65_535)),
    }),
    fix: v.nullable(PAGE_POSITION),
  }),
  v.transform(({ server: { host, port }, fix }) => ({ where: `${host}:${port}`, fix })),
);

export type PagePosition = v.InferOutput<typeof PAGE_POSITION>;

export const asPageFix = readerOf(PAGE_FIX);
