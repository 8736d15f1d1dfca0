import type { ExpressionSpecification, LayerSpecification } from 'maplibre-gl';
import { sectorArcColourExpression } from '../../../portrayal/aids/sector-arc-colours.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import { isMonoEinkTable, resolveColourToken } from '../../../portrayal/catalogue/colours.ts';
import type { StyleLayerMetadata } from '../../../portrayal/language/feature-layer.ts';
import { roleColours } from '../../../portrayal/layers/label-colours.ts';
import { buildLampLayers } from '../../../portrayal/layers/light-symbols.ts';
import { NIGHT_MUTED_INK } from '../../../portrayal/palette-light.ts';
import type { Overlay } from './map-overlays.ts';

export const SECTOR_LAYER_IDS = [
  'zavo-sector-fill',
  'zavo-sector-line',
  'zavo-sector-boundary',
  'zavo-sector-labels',
  'zavo-sector-range-ring',
  'zavo-sector-range-label',
  'zavo-sector-letters',
] as const;
const SECTOR_LAMP_IDS = ['zavo-sector-lamp-glow', 'zavo-sector-lamp-core'] as const;
const RHYTHM_LAMP_IDS = ['zavo-lamp-rhythm-glow', 'zavo-lamp-rhythm-core'] as const;
export const LAMP_IDS = [...RHYTHM_LAMP_IDS, ...SECTOR_LAMP_IDS] as const;

export const LAMP_COLOUR: ExpressionSpecification = ['to-color', ['get', 'lampColour']];

/** Farther out, lights stand too close for their sectors to be told apart. */
const LEAST_ZOOM = 6;
const FONTS = ['Open Sans Regular', 'Arial Unicode MS Regular'];

/** Sectors at their true bearings, and the lamp that the observer sees. */
export const SECTOR_OVERLAY: Overlay = { id: 'zavo-sector-arcs', layers: sectorLayers };

/** Lamps that flash as charted. */
export const RHYTHM_OVERLAY: Overlay = {
  id: 'zavo-lamps-rhythm',
  layers: (table) => lampLayers(RHYTHM_OVERLAY.id, RHYTHM_LAMP_IDS, isType('rhythm-lamp'), table),
};

function sectorLayers(table: ColourTableName): LayerSpecification[] {
  const arcs = sectorArcColourExpression(table);
  const { ink, halo } = labelColours(table);
  const isArc: ExpressionSpecification = ['has', 'sectorIndex'];
  const text = { 'text-size': 10, 'text-font': FONTS };
  // At dusk the sea is light and the land dark: dark letters bring their own ground.
  const words = table === 'DUSK' ? roleColours('NAV_WHITE', table) : { text: ink, halo };
  const textPaint = {
    'text-color': words.text,
    'text-halo-color': words.halo,
    'text-halo-width': 1.2,
  };
  const dashed = (width: number, dashes: number[], opacity: number) => ({
    'line-color': ink,
    'line-width': width,
    'line-dasharray': dashes,
    'line-opacity': opacity,
  });
  const [fill, line, boundary, labels, ring, ringLabel, letters] = SECTOR_LAYER_IDS;
  const isGrey = isMonoEinkTable(table);
  const common = { source: SECTOR_OVERLAY.id, minzoom: LEAST_ZOOM };
  return [
    {
      ...common,
      id: fill,
      type: 'fill',
      filter: isArc,
      paint: {
        'fill-color': arcs,
        'fill-opacity': isGrey ? 1 : ['case', ['==', ['get', 'obscured'], true], 0.25, 0.55],
      },
    },
    {
      ...common,
      id: line,
      type: 'line',
      filter: isArc,
      paint: {
        'line-color': isGrey ? ink : arcs,
        'line-width': isGrey ? 1 : 0.6,
        'line-opacity': isGrey ? 1 : 0.75,
      },
    },
    ...lampLayers(
      SECTOR_OVERLAY.id,
      SECTOR_LAMP_IDS,
      ['all', isType('sector-lamp'), ['==', ['get', 'lampVisible'], true]],
      table,
    ),
    {
      ...common,
      id: boundary,
      type: 'line',
      filter: isType('sector-boundary'),
      paint: dashed(0.75, [4, 3], 0.45),
    },
    {
      ...common,
      id: labels,
      type: 'symbol',
      filter: isType('bearing-label'),
      layout: { ...text, 'text-field': ['get', 'bearing'], 'text-padding': 2 },
      paint: textPaint,
    },
    {
      ...common,
      id: ring,
      type: 'line',
      filter: isType('range-ring'),
      paint: dashed(1, [6, 4], 0.4),
    },
    {
      ...common,
      id: ringLabel,
      type: 'symbol',
      filter: isType('range-label'),
      layout: {
        ...text,
        'text-field': ['get', 'rangeLabel'],
        'text-anchor': 'bottom',
        'text-offset': [0, -0.5],
      },
      paint: textPaint,
    },
    {
      ...common,
      id: letters,
      type: 'symbol',
      filter: isArc,
      layout: {
        ...text,
        'text-field': isGrey ? ['coalesce', ['get', 'letters'], ''] : '',
        'text-size': 12,
        'text-allow-overlap': true,
      },
      paint: { ...textPaint, 'text-halo-width': 2 },
    },
  ];
}

function lampLayers(
  source: string,
  ids: readonly string[],
  filter: ExpressionSpecification,
  table: ColourTableName,
): LayerSpecification[] {
  return buildLampLayers(source, table).map(({ paint }, index) => ({
    id: ids[index]!,
    type: 'circle',
    source,
    minzoom: LEAST_ZOOM,
    filter,
    metadata: { 'zavo:role': 'lamp' } satisfies StyleLayerMetadata,
    paint: { ...paint, 'circle-color': LAMP_COLOUR },
  }));
}

const isType = (type: string): ExpressionSpecification => ['==', ['get', 'type'], type];

function labelColours(table: ColourTableName): { ink: string; halo: string } {
  if (table === 'DAY') return { ink: '#475569', halo: '#ffffff' };
  if (table === 'NIGHT') return { ink: NIGHT_MUTED_INK, halo: resolveColourToken('UIBCK', table) };
  if (table === 'DUSK') return { ink: '#94a3b8', halo: '#0f172a' };
  return { ink: resolveColourToken('CHBLK', table), halo: resolveColourToken('UIBCK', table) };
}
