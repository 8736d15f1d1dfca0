import { type FilterSpecification, featureFilter, latest } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { resolveColourToken } from '../catalogue/colours.ts';
import { OBJECT_CLASSES } from '../catalogue/object-classes.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import type { FeatureLayer } from '../language/feature-layer.ts';
import { featureNameExpression } from '../language/feature-name.ts';
import { propertyOf } from '../layers/layers.fixture.ts';
import { NIGHT_INK, relativeLuminance } from '../palette-light.ts';
import { symbolImageFor } from './class-symbols.ts';
import { buildObjectClassLayers } from './object-class-layers.ts';
import { scaminFilter, scaminToZoom } from './scamin.ts';

const GEOMETRY = { Point: 1, LineString: 2, Polygon: 3 } as const;

/** The layers of a class that draw a feature, as the renderer decides it. */
function drawnBy(
  objectClass: string,
  properties: Record<string, unknown>,
  { zoom = 15, geometry = 'Point' as keyof typeof GEOMETRY, safetyContour = 10 } = {},
): string[] {
  return buildObjectClassLayers(objectClass, 'DAY', 'charts', { safetyContour })
    .filter(({ minzoom = 0 }) => zoom >= minzoom)
    .filter(({ filter }) => {
      const test = featureFilter(filter as FilterSpecification, 'layers[0].filter');
      return test.filter({ zoom }, { type: GEOMETRY[geometry], properties });
    })
    .map(({ id }) => id.replace(`s52-${objectClass}-`, ''));
}

const layerOf = (layers: readonly FeatureLayer[], id: string) =>
  layers.find((layer) => layer.id === id);

describe('which layers draw a feature', () => {
  it.each([
    ['LIGHTS', { VALNMR: 3 }, { zoom: 6 }, ['symbol']],
    ['LIGHTS', { VALNMR: 12, SECTR1: 10, SECTR2: 90 }, {}, []],
    ['LIGHTS', { VALNMR: 12, SECTR1: 90, SECTR2: 90 }, {}, ['symbol']],
    ['LNDMRK', { CATLMK: '[17]' }, { zoom: 5 }, ['lighthouse-symbol']],
    ['LNDMRK', { CATLMK: '["17","18"]' }, { zoom: 5 }, ['wind-symbol']],
    ['LNDMRK', {}, { zoom: 9 }, ['other-symbol']],
    ['OBSTRN', { VALSOU: 12 }, {}, ['symbol']],
    ['OBSTRN', { VALSOU: 12 }, { safetyContour: 15 }, ['symbol', 'danger-ring']],
    ['OBSTRN', { VALSOU: 12, WATLEV: 4 }, {}, ['symbol', 'danger-ring']],
    ['BRIDGE', {}, { geometry: 'LineString', zoom: 10 }, ['line']],
    ['FSHFAC', { WATLEV: 4 }, {}, ['point']],
    ['FSHFAC', {}, { geometry: 'LineString' }, ['line']],
    ['OBSTRN', {}, { geometry: 'Polygon' }, ['polygon', 'polygon-outline']],
    ['MARCUL', {}, { geometry: 'Polygon' }, ['fill', 'polygon-outline']],
    ['ACHARE', {}, { geometry: 'Polygon' }, ['fill', 'outline', 'boundary', 'anchor-icon']],
    ['resare', {}, { geometry: 'Polygon' }, ['line']],
    ['CBLSUB', { SCAMIN: 22_000 }, { geometry: 'LineString', zoom: 10 }, []],
    ['CBLSUB', { SCAMIN: 22_000 }, { geometry: 'LineString', zoom: 11 }, ['line']],
    ['SLCONS', { CATSLC: 10 }, { geometry: 'LineString', zoom: 9 }, ['line']],
    ['DEPARE', {}, { geometry: 'Polygon', zoom: 10 }, ['fill', 'outline']],
    ['DEPARE', {}, { geometry: 'Polygon', zoom: 11 }, ['fill']],
    ['RESARE', { _limits_apart: true }, { geometry: 'Polygon' }, []],
    ['RESARE', {}, { geometry: 'LineString' }, ['line']],
    ['NOSUCH', {}, {}, []],
  ] as const)('%s %j at %j', (objectClass, properties, sight, layers) => {
    expect(drawnBy(objectClass, properties, sight)).toEqual(layers);
  });

  it('holds classes and features back by the scale they are meant for', () => {
    const zooms = [undefined, 0, 11_999, 12_000, 22_000, 30_000, 2_000_000];
    expect(zooms.map(scaminToZoom)).toEqual([undefined, undefined, undefined, 14, 12, 12, 6]);
    const shown = (SCAMIN: number, zoom: number) => evaluate(scaminFilter(), { SCAMIN }, { zoom });
    expect([shown(11_999, 0), shown(90_000, 8), shown(90_000, 9)]).toEqual([true, false, true]);
  });
});

it('draws a lighthouse only where a tower carries a light', () => {
  const towers = layerOf(buildObjectClassLayers('LNDMRK', 'DAY'), 's52-LNDMRK-lighthouse-symbol');
  const symbolOf = (FUNCTN: string) =>
    propertyOf(towers, 'icon-image', { CATLMK: '["17"]', FUNCTN });
  expect([symbolOf('["33"]'), symbolOf('["31"]')]).toEqual(['LIGHTHOUSE01', 'BCNTOW01']);
});

it.each([12, 14, 16])('draws posts smaller than beacons at zoom %d', (zoom) => {
  const sizeOf = (name: string) =>
    Number(propertyOf(buildObjectClassLayers(name, 'DAY')[0], 'icon-size', {}, zoom));
  expect(sizeOf('PILPNT')).toBeLessThan(0.75 * sizeOf('BCNLAT'));
});

it.each([
  ['BRIDGE', 'line'],
  ['FSHFAC', 'line'],
  ['PONTON', 'line'],
  ['SLCONS', 'line'],
  ['OBSTRN', 'line'],
  ['OBSTRN', 'polygon-outline'],
  ['WRECKS', 'polygon-outline'],
])('draws a %s (%s) that can be seen over any water, by night too', (name, part) => {
  for (const table of ['DAY', 'DUSK', 'NIGHT'] as const) {
    const line = layerOf(buildObjectClassLayers(name, table), `s52-${name}-${part}`);
    for (const water of ['DEPVS', 'DEPMS', 'DEPMD', 'DEPDW']) {
      const [light, dark] = [
        String(propertyOf(line, 'line-color')),
        resolveColourToken(water, table),
      ]
        .map(relativeLuminance)
        .toSorted((a, b) => b - a) as [number, number];
      expect((light + 0.05) / (dark + 0.05), `${table} ${water}`).toBeGreaterThan(2);
    }
  }
});

it('shows by night what hangs over the water, be its clearance charted or not', () => {
  for (const name of ['CBLOHD', 'PIPOHD']) {
    expect(buildObjectClassLayers(name, 'NIGHT')[0]?.paint).toHaveProperty('line-color', NIGHT_INK);
  }
});

it.each([
  's52-RESARE-line',
  's52-TSSBND-line',
  's52-TSEZNE-line',
  's52-ACHARE-boundary',
  's52-DRGARE-boundary',
])('shows %s by night on open water', (id) => {
  const line = layerOf(buildObjectClassLayers(id.slice(4, 10), 'NIGHT'), id);
  const light = relativeLuminance(String(propertyOf(line, 'line-color')));
  const water = relativeLuminance(resolveColourToken('DEPMD', 'NIGHT'));
  expect((light + 0.05) / (water + 0.05)).toBeGreaterThan(2);
});

describe('the colour of water', () => {
  const colour = (objectClass: string, properties: Record<string, unknown>) => {
    const [layer] = buildObjectClassLayers(objectClass, 'DAY', 'charts', { safetyContour: 10 });
    const fill = layer?.type === 'fill' ? layer.paint?.['fill-color'] : undefined;
    return String(
      evaluate(fill, properties, { property: latest.paint_fill['fill-color'] as never }),
    );
  };

  it('never shows a shoal dredged channel as safe', () => {
    expect(colour('DRGARE', { DRVAL1: 1 })).toBe(colour('DEPARE', { DRVAL1: 1 }));
    expect(colour('DRGARE', { DRVAL1: 1 })).not.toBe(colour('DRGARE', { DRVAL1: 12 }));
    expect(colour('DRGARE', {})).toBe(colour('DEPARE', { DRVAL1: 12 }));
  });

  it('is opaque, as is land', () => {
    for (const name of ['DEPARE', 'DRGARE', 'LNDARE', 'LAKARE']) {
      const [layer] = buildObjectClassLayers(name, 'DAY');
      expect(layer?.paint).toMatchObject({ 'fill-opacity': 1 });
    }
  });
});

it('shows no seam where a tinted area goes on in the next chart', () => {
  for (const name of ['BUAARE', 'FAIRWY', 'ACHARE']) {
    expect(buildObjectClassLayers(name, 'DAY')[0]?.paint).toMatchObject({
      'fill-antialias': false,
    });
  }
});

it('draws cable and pipe areas with their own edges', () => {
  const cables = layerOf(buildObjectClassLayers('CBLARE', 'NIGHT'), 's52-CBLARE-boundary');
  expect(cables?.paint).toMatchObject({ 'line-pattern': 'LC:CBLARE51' });
  expect(cables?.metadata).toMatchObject({ 's52:lineStyle': 'CBLARE51' });
});

describe('the symbol of a point', () => {
  it.each([
    ['BOYLAT', { BOYSHP: 1, CATLAM: 3, COLOUR: '["3","4","3"]' }, 'BOYLAT14'],
    ['WRECKS', { WATLEV: 2 }, 'WRECKS01'],
    ['WRECKS', {}, 'WRECKS05'],
    ['WRECKS', { CATWRK: 4, WATLEV: 4 }, 'WRECKS05'],
    ['WRECKS', { CATWRK: 2, WATLEV: 3 }, 'WRECKS05'],
    ['WRECKS', { CATWRK: 2, WATLEV: 4 }, 'WRECKS05'],
    ['WRECKS', { CATWRK: 2, WATLEV: 4, VALSOU: -1.2 }, 'WRECKS05'],
    ['WRECKS', { CATWRK: 2, WATLEV: 3, VALSOU: 12.4 }, 'WRECKS04'],
    ['WRECKS', { CATWRK: 2, WATLEV: 2 }, 'WRECKS01'],
    ['WRECKS', { CATWRK: 1, WATLEV: 3 }, 'WRECKS04'],
    ['UWTROC', { WATLEV: 5 }, 'UWTROC03'],
    ['SILTNK', { CONVIS: 1, CATSIL: 2 }, 'TNKCON12'],
    ['SILTNK', { CATSIL: 9 }, 'TNKCON02'],
    ['TOPMAR', { TOPSHP: '7', _topmark_on: 'rigid' }, 'TOPMAR85'],
    ['TOPMAR', { TOPSHP: 7 }, 'TOPMAR65'],
    ['TOPMAR', { TOPSHP: 17 }, 'TMARDEF2'],
    ['LNDMRK', { CATLMK: '["17","18"]' }, 'LNDMRK18'],
    ['MORFAC', { CATMOR: 1 }, 'MORFAC03'],
    ['MORFAC', { CATMOR: 3 }, 'PILPNT02'],
    ['MORFAC', { CATMOR: 7 }, 'BOYMOR11'],
    ['ACHBRT', {}, 'ACHARE02'],
    ['sistat', {}, 'SISTAT02'],
  ])('%s %j is %s', (objectClass, properties, symbol) => {
    const image = symbolImageFor(objectClass);
    expect(typeof image === 'string' ? image : evaluate(image, properties)).toBe(symbol);
  });

  it('is known for every class of symbols', () => {
    const symbols = [...OBJECT_CLASSES.values()].filter(({ style }) => style.type === 'symbol');
    expect(symbols.filter(({ objectClass }) => symbolImageFor(objectClass) === '')).toEqual([]);
  });
});

it('shows the national name where the international one lost letters', () => {
  const name = featureNameExpression();
  expect(evaluate(name, { OBJNAM: 'Stra?a', NOBJNM: 'Straża' })).toBe('Straża');
  expect(evaluate(name, { OBJNAM: 'Guard', NOBJNM: 'Straża' })).toBe('Guard');
  expect(evaluate(name)).toBe('');
});
