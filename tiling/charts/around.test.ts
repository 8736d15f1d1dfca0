import type { Position } from 'geojson';
import { expect, it } from 'vitest';
import { boxOf } from '../boxes.ts';
import type { ChartFeature, Shape } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { bearsOn } from './around.ts';
import { squareAround } from './coverage.ts';
import { fitTogether, prepareAlone, prepareCharts } from './prepare.ts';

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

it('draws each chart by itself as it is drawn among all', () => {
  const charts = Object.entries(CHARTS).map(([_cell_id, features]) =>
    features.map(
      ([name, geometry, properties]): ChartFeature => ({
        ...{ class: name, geometry },
        properties: { _cell_id, ...properties },
      }),
    ),
  );
  const alone = charts.flatMap((chart) => {
    const box = boxOf(chart.map(({ geometry }) => geometry.coordinates));
    const place = { box, purpose: purposeOf(chart[0]!)! };
    const { _cell_id } = chart[0]!.properties;
    const together = charts.flatMap((other) => {
      const features = prepareAlone(other);
      return other === chart ? features : features.filter((each) => bearsOn(place, each));
    });
    return fitTogether(together).filter(({ properties }) => properties._cell_id === _cell_id);
  });
  const texts = (features: ChartFeature[]) => features.map((each) => JSON.stringify(each)).sort();
  expect(texts(alone)).toEqual(texts(prepareCharts(charts.flat())));
});
