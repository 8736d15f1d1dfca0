import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { HOUSE_INK, houseThemeColour } from '../artwork/house-colours.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { metadataOf } from '../language/feature-layer.ts';
import type { ChartStyle } from './chart-style.ts';
import {
  HOUSE_CLASS_ICONS,
  HOUSE_TINTED_CLASSES,
  houseColourExpression,
  houseLightColourExpression,
} from './house-marks.ts';

const HOUSE_ICON_HALO = { colour: HOUSE_INK, width: 1 } as const;

interface DashedLine {
  token: string;
  width: number;
  dash: readonly number[];
}

/** Plain lines in place of complex line styles, by object class. */
const HOUSE_DASHED_LINES: Readonly<Record<string, DashedLine>> = {
  CBLSUB: { token: 'CHMGD', width: 0.8, dash: [6, 3] },
  PIPSOL: { token: 'PIPLN', width: 0.8, dash: [6, 3] },
};

/** Draws aids in the house's simplified, tinted icons. Changes the given style. */
export function applyHouseSymbolSet(style: ChartStyle, table: ColourTableName = 'DAY'): ChartStyle {
  style.layers = style.layers.map((layer) => houseLayer(layer, table));
  style.metadata['zavo:symbol-set'] = 'zavo';
  return style;
}

function houseLayer(layer: LayerSpecification, table: ColourTableName): LayerSpecification {
  const { 's52:objectClass': objectClass = '', 'zavo:sectorLight': isSector } = metadataOf(layer);
  if (layer.type === 'line') {
    const line = HOUSE_DASHED_LINES[objectClass];
    const { 'line-pattern': pattern, ...paint } = layer.paint ?? {};
    if (!line || pattern === undefined) return layer;
    return {
      ...layer,
      paint: {
        ...paint,
        'line-color': resolveColourToken(line.token, table),
        'line-width': line.width,
        'line-dasharray': [...line.dash],
      },
    };
  }
  const icon = HOUSE_CLASS_ICONS[objectClass];
  if (layer.type !== 'symbol' || !icon || isSector || !layer.layout?.['icon-image']) return layer;
  const tint = tintOf(objectClass, table);
  return {
    ...layer,
    layout: { ...layer.layout, 'icon-image': icon() },
    ...(tint && {
      paint: {
        ...layer.paint,
        'icon-color': tint,
        'icon-halo-color': haloColour(table),
        'icon-halo-width': HOUSE_ICON_HALO.width,
      },
    }),
  };
}

/** Their icon has one shape too: without a tint it would be black, and unseen at night. */
const LIGHT_VESSELS: ReadonlySet<string> = new Set(['LITFLT', 'LITVES']);

function tintOf(objectClass: string, table: ColourTableName) {
  if (HOUSE_TINTED_CLASSES.has(objectClass) || LIGHT_VESSELS.has(objectClass)) {
    return houseColourExpression(table);
  }
  return objectClass === 'LIGHTS' ? houseLightColourExpression(table) : null;
}

function haloColour(table: ColourTableName): string {
  if (table === 'EINK_MONO') return houseThemeColour(HOUSE_INK, table);
  return table === 'EINK_NIGHT' ? '#000000' : HOUSE_ICON_HALO.colour;
}
