import type { Position } from 'geojson';
import { expect, it } from 'vitest';
import { Dice } from '../../src/lib/dice.fixture.ts';
import { boxOf } from '../boxes.ts';
import type { ChartFeature, Shape } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { bearsOn, heedsAids } from './around.ts';
import { squareAround } from './coverage.ts';
import { fitTogether, prepareAlone, prepareCharts } from './prepare.ts';
import { tellPieces, writeOnce, writtenBy } from './written-once.ts';

const COAST = 'ZV3AT10M';
const HARBOUR = 'ZV5WX22M';
const NEXT_HARBOUR = 'ZV5WX23M';

const at = (...coordinates: Position): Shape => ({ type: 'Point', coordinates });
const line = (...coordinates: Position[]): Shape => ({ type: 'LineString', coordinates });
const square = (lon: number, lat: number, half: number): Shape => ({
  type: 'Polygon',
  coordinates: [...squareAround([lon, lat], half).rings],
});

/** The harbours meet at 71 degrees west. */
const CHARTS = {
  [COAST]: [
    ['M_COVR', square(-71, 41, 1), { CATCOV: 1 }],
    ['DEPARE', square(-71, 41, 1), {}],
    ['BOYLAT', at(-71.1, 41), { OBJNAM: 'Buoy 1' }],
    ['CBLSUB', line([-71.15, 41.05], [-70.9, 41.05]), { SCAMIN: 699_999 }],
    ['LNDARE', square(-71.02, 41.1, 0.05), { OBJNAM: 'Great Island' }],
  ],
  [HARBOUR]: [
    ['M_COVR', square(-71.1, 41, 0.1), { CATCOV: 1 }],
    ['BOYLAT', at(-71.1001, 41), { OBJNAM: 'Buoy 1A' }],
    ['CBLSUB', line([-71.15, 41.05], [-71, 41.05]), { SCAMIN: 21_999 }],
    ['LNDARE', square(-71.01, 41.09, 0.01), { OBJNAM: 'Great Island' }],
    ['DRGARE', square(-71.01, 41, 0.01), { OBJNAM: 'Ship Channel', DRVAL1: 7 }],
    ['WRECKS', at(-71.001, 41.02), { VALSOU: 12 }],
  ],
  [NEXT_HARBOUR]: [
    ['M_COVR', square(-70.9, 41, 0.1), { CATCOV: 1 }],
    ['DRGARE', square(-70.99, 41, 0.01), { OBJNAM: 'Ship Channel', DRVAL1: 6 }],
    ['WRECKS', at(-70.999, 41.02), { VALSOU: 9 }],
    ['BRIDGE', line([-70.95, 41], [-70.94, 41]), { VERCLR: 12 }],
  ],
} as const;

const charted = (
  _cell_id: string,
  name: string,
  geometry: Shape,
  properties: ChartFeature['properties'],
): ChartFeature => ({ class: name, geometry, properties: { _cell_id, ...properties } });

/** As charts are cut: each by itself, with what it has to know of the others. */
function drawnAlone(charts: readonly ChartFeature[][]): ChartFeature[] {
  const prepared = charts.map(prepareAlone);
  const written = writeOnce(prepared.flatMap(tellPieces));
  return prepared.flatMap((chart) => {
    const { _cell_id } = chart[0]!.properties;
    const box = boxOf(chart.map(({ geometry }) => geometry.coordinates));
    const place = { box, purpose: purposeOf(chart[0]!)! };
    const heedsAid = heedsAids(chart);
    const together = prepared.flatMap((other) =>
      other === chart ? other : other.filter((each) => bearsOn(place, each) && heedsAid(each)),
    );
    const { notes, repeated } = writtenBy([_cell_id], written);
    const isOwn = ({ properties }: ChartFeature) => properties._cell_id === _cell_id;
    return [...fitTogether(together, repeated, isOwn), ...notes];
  });
}

const texts = (features: ChartFeature[]) => features.map((each) => JSON.stringify(each)).sort();

it('draws each chart by itself as it is drawn among all', () => {
  const charts = Object.entries(CHARTS).map(([cell, features]) =>
    features.map(([name, geometry, properties]) => charted(cell, name, geometry, properties)),
  );
  expect(texts(drawnAlone(charts))).toEqual(texts(prepareCharts(charts.flat())));
});

it('names a river once that runs through many charts, and writes the least depth of its channel', () => {
  const dice = new Dice(7);
  for (let river = 0; river < 20; river += 1) {
    const depths = Array.from({ length: dice.whole(3, 7) }, () => dice.whole(20, 99));
    const charts = depths.map((DRVAL1, i) => {
      const [cell, lon] = [`ZV5WX${30 + i}M`, -71 + 0.2 * i];
      return [
        charted(cell, 'M_COVR', square(lon, 41, 0.1), { CATCOV: 1 }),
        charted(cell, 'SEAARE', square(lon, 41, 0.1), { OBJNAM: 'Long River' }),
        charted(cell, 'DRGARE', square(lon, 41, 0.1), { OBJNAM: `Long Reach ${i}`, DRVAL1 }),
      ];
    });
    const notes = drawnAlone(dice.shuffled(charts)).flatMap(({ class: name, properties }) =>
      name === 'PLACENAME' ? properties.name : name === 'DRGNOTE' ? properties.depth_m : [],
    );
    expect(notes.sort()).toEqual([Math.min(...depths), 'Long River']);
  }
});
