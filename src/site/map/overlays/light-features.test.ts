import { expect, it } from 'vitest';
import {
  type ChartedLight,
  rhythmLampFeatures,
  rhythmPhase,
  sectorLightFeatures,
  sectorRadiusNm,
} from './light-features.ts';

const AT = [-71, 42] as const;
const light = (attributes: Record<string, unknown>): ChartedLight => ({ position: AT, attributes });
const RED = light({ COLOUR: '3', SECTR1: '0', SECTR2: '90', VALNMR: 10 });
const GREEN = light({ COLOUR: '4', SECTR1: '90', SECTR2: '180', VALNMR: 7 });
const HIDDEN = light({ COLOUR: '1', SECTR1: '180', SECTR2: '270', LITVIS: '3' });

it.each([
  { zoom: 14, range: 10, radius: 0.3 },
  { zoom: 12, range: 10, radius: 1.2 },
  { zoom: 8, range: 10, radius: 10 },
  { zoom: 8, range: 0.4, radius: 2.5 },
  { zoom: 8, range: null, radius: 2.5 },
])(
  'draws sectors $radius NM wide at zoom $zoom for a range of $range',
  ({ zoom, range, radius }) => {
    expect(sectorRadiusNm(zoom, range)).toBeCloseTo(radius);
  },
);

it.each([
  {
    from: 'south-west',
    observer: [-71.1, 41.9] as const,
    lamp: { lampVisible: true, lampColour: expect.stringMatching(/^#/), VALNMR: 10 },
  },
  {
    from: 'north-east, where it is obscured',
    observer: [-70.9, 42.1] as const,
    lamp: { lampVisible: false },
  },
  {
    from: 'south-east, outside all sectors',
    observer: [-70.9, 41.9] as const,
    lamp: { lampVisible: false },
  },
])('shows the lamp as it is seen from the $from', ({ observer, lamp }) => {
  const view = { zoom: 14, observer, table: 'DAY' as const };
  // The light is in two tiles at once.
  const features = sectorLightFeatures([RED, GREEN, HIDDEN, GREEN], view);
  expect(features.filter(({ properties }) => 'sectorIndex' in properties!)).toHaveLength(3);
  expect(features.at(-1)?.properties).toMatchObject({ type: 'sector-lamp', ...lamp });
  expect(sectorLightFeatures([light({ COLOUR: '1' })], view)).toEqual([]);
  const out = light({ ...RED.attributes, STATUS: '["11"]' });
  expect(sectorLightFeatures([out], view).at(-1)?.properties).toMatchObject({ lampVisible: false });
});

it('gives one lamp to each rhythm that is charted and not extinguished', () => {
  const flashing = light({ COLOUR: '4', SIGSEQ: '01.0+(03.0)', SIGPER: '4' });
  const wrong = light({ COLOUR: '3', SIGSEQ: '01.0+(03.0)', SIGPER: '9' });
  const out = light({ COLOUR: '6', SIGSEQ: '01.0+(03.0)', STATUS: '11' });
  const lamps = rhythmLampFeatures([flashing, flashing, wrong, out, RED, light({})], 'DAY');
  expect(lamps.map(({ properties }) => properties)).toMatchObject([
    { rp: 4, rn: 2, r1: 1, o1: 1, o2: 0, VALNMR: 6 },
    { rp: 0, rn: 0 },
  ]);
  const phases = [0.9, 1, 3.9, 4].map((time) => rhythmPhase(lamps[0]?.properties ?? {}, time));
  expect(phases).toEqual([1, 2, 2, 1]);
});
