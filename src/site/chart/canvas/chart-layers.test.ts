/*
 * Checks that the resident union covers what configuredLayers returns for a list of user choices,
 * and that work done early by prepareChart is used for a matching configuration only. Both tests
 * vary one base configuration and draw from the same supply. The second leans on state that the
 * tested module keeps between calls, so the order of its calls matters.
 */
import { expect, it } from 'vitest';
import { CHART_BAND_ORDER } from '../../portrayal/style/chart-bands.ts';
import {
  type ChartConfiguration,
  configuredLayers,
  prepareChart,
  residentUnion,
} from './chart-configuration.ts';

const START: ChartConfiguration = {
  mapMode: 'continuous',
  band: 'Coastal',
  lockedBounds: null,
  colourTable: 'DAY',
  depthUnits: 'meters',
  symbolScales: { landLabels: 100, waterLabels: 100, depthNumbers: 100, chartIcons: 100 },
  symbolFamily: 's52',
  layerFilter: null,
  land: false,
  relief: false,
  base: false,
  wash: { visible: false, metres: null },
};
const SUPPLY = { region: 'NOAA_ENC', access: { buildTag: '', buildTags: {} } };
const ALL_LAND = { land: true, relief: true, base: true };

/**
 * Laid over START one at a time, so a new kind of choice is covered only once it has an entry
 * here.
 */
const choices: Partial<ChartConfiguration>[] = [
  ...CHART_BAND_ORDER.map((band) => ({ mapMode: 'chart' as const, band })),
  { mapMode: 'chart', band: 'Harbor', lockedBounds: { sw: [-72, 42], ne: [-71, 43] } },
  { colourTable: 'DUSK' },
  { colourTable: 'NIGHT' },
  ...(['s101', 'zavo', 'raster'] as const).map((symbolFamily) => ({ symbolFamily })),
  { depthUnits: 'feet' },
  { symbolScales: { landLabels: 150, waterLabels: 50, depthNumbers: 200, chartIcons: 80 } },
  { wash: { visible: true, metres: 3 } },
  { land: true },
  { base: true },
];

it('holds every layer that any choice needs, in one order', () => {
  const union = residentUnion(START, SUPPLY).map(({ id }) => id);
  expect(new Set(union).size).toBe(union.length);
  const held = new Set(union);
  // Each choice runs twice, as it stands and with all underlays on, because land tiles change the
  // names of some layers.
  for (const choice of choices.flatMap((each) => [each, { ...each, ...ALL_LAND }])) {
    const missing = configuredLayers({ ...START, ...choice }, SUPPLY)
      .map(({ id }) => id)
      .filter((id) => !held.has(id));
    expect(missing, JSON.stringify(choice)).toEqual([]);
  }
});

it('takes up what was prepared only for the same configuration', () => {
  const first = (table: ChartConfiguration['colourTable']) =>
    residentUnion({ ...START, colourTable: table }, SUPPLY)[0]?.paint;
  const [day, night] = [first('DAY'), first('NIGHT')];
  prepareChart(START, SUPPLY.region);
  expect(first('NIGHT')).toEqual(night);
  // The call for NIGHT found another key and dropped the prepared DAY layers, so they are made
  // again before DAY asks.
  prepareChart(START, SUPPLY.region);
  expect(first('DAY')).toEqual(day);
  expect(day).not.toEqual(night);
});
