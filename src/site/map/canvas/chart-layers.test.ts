/*
 * Checks two promises of the layer builder: the resident union contains the ids of the layers each
 * sampled configuration asks for, and layers prepared ahead are handed out only under a matching
 * key. The second test works on state held by the module, so its calls depend on their order.
 */
import { expect, it } from 'vitest';
import { CHART_BAND_ORDER } from '../../../portrayal/style/chart-bands.ts';
import { configuredLayers, prepareChart, residentUnion } from './chart-layers.ts';
import { type ChartConfiguration, DEFAULT_CONFIGURATION } from './chart-settings.ts';

/**
 * Without a base bundle, as in prepareChart, so the keys of both can match.
 */
const SUPPLY = { region: 'NOAA_ENC', access: { buildTag: '', buildTags: {} } };
const ALL_LAND = { land: true, relief: true, base: true };

const choices: Partial<ChartConfiguration>[] = [
  ...CHART_BAND_ORDER.map((band) => ({ mapMode: 'chart' as const, band })),
  { mapMode: 'chart', band: 'Harbor', lockedBounds: { sw: [-72, 42], ne: [-71, 43] } },
  { colourTable: 'DUSK' },
  { colourTable: 'NIGHT' },
  ...(['s101', 'zavo', 'raster'] as const).map((symbolFamily) => ({ symbolFamily })),
  { depthUnits: 'feet' },
  { symbolScales: { landLabels: 150, waterLabels: 50, depthNumbers: 200, chartIcons: 80 } },
  { tintBelowM: 3 },
  { land: true },
  { base: true },
];

it('holds every layer that any choice needs, in one order', () => {
  const union = residentUnion(DEFAULT_CONFIGURATION, SUPPLY).map(({ id }) => id);
  expect(new Set(union).size).toBe(union.length);
  const held = new Set(union);
  // Each choice runs twice, the second time with land, relief and base forced on, as relief counts
  // only together with land.
  for (const choice of choices.flatMap((each) => [each, { ...each, ...ALL_LAND }])) {
    const missing = configuredLayers({ ...DEFAULT_CONFIGURATION, ...choice }, SUPPLY)
      .map(({ id }) => id)
      .filter((id) => !held.has(id));
    expect(missing, JSON.stringify(choice)).toEqual([]);
  }
});

it('takes up what was prepared only for the same configuration', () => {
  const first = (table: ChartConfiguration['colourTable']) =>
    residentUnion({ ...DEFAULT_CONFIGURATION, colourTable: table }, SUPPLY)[0]?.paint;
  const [day, night] = [first('DAY'), first('NIGHT')];
  prepareChart(DEFAULT_CONFIGURATION, SUPPLY.region);
  // Day layers are held now; a lookup that ignored the key would return them here.
  expect(first('NIGHT')).toEqual(night);
  prepareChart(DEFAULT_CONFIGURATION, SUPPLY.region);
  expect(first('DAY')).toEqual(day);
  // Were both paints equal, the check for night above would prove nothing.
  expect(day).not.toEqual(night);
});
