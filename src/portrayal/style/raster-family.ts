import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { PAPER_LOOKUP } from '../aids/paper-lookup.ts';
import { SIMPLIFIED_LOOKUP } from '../aids/simplified-lookup.ts';
import type { SymbolLookupTable } from '../aids/symbol-lookup.ts';
import { POINT_SYMBOL_SVGS } from '../artwork/point-symbols.ts';
import { RASTER_SYMBOLS } from '../artwork/raster-symbols.ts';
import { lookupExpression } from '../expressions/s52-aton-expressions.ts';
import { objectClassOf } from '../language/feature-layer.ts';
import type { ChartStyle } from './chart-style.ts';

export const RASTER_IMAGE_PREFIX = 'raster:';

/** Paper-chart symbols that the simplified one serves better. */
const RASTER_SYMBOL_OVERRIDES: Readonly<Record<string, string>> = { BOYCAN62: 'BOYCAN01' };

/** The classes that a paper chart draws by other rules than the simplified set. */
export const PAPER_DIFFERING_CLASSES: ReadonlySet<string> = new Set(
  Object.entries(PAPER_LOOKUP)
    .filter(
      ([objectClass, table]) =>
        !['TOPMAR', 'DAYMAR'].includes(objectClass) &&
        rulesOf(table) !== rulesOf(SIMPLIFIED_LOOKUP[objectClass]),
    )
    .map(([objectClass]) => objectClass),
);

function rulesOf(table: SymbolLookupTable | undefined): string | undefined {
  return table && JSON.stringify([table.rows, table.defaultSymbol]);
}

/**
 * Paper-chart marks stand on their position, so what they carry stands higher than over simplified
 * symbols. Pixels of the picture.
 */
const RAISED_OFFSETS: Readonly<Record<string, readonly [right: number, down: number]>> = {
  TOPMAR: [0, -37],
  DAYMAR: [0, -32],
};

/** Draws aids as a paper chart does. Changes the given style. */
export function applyRasterSymbolSet(style: ChartStyle): ChartStyle {
  const images = new Map<string, ExpressionSpecification | string>();
  const imageOf = (objectClass: string) => {
    const image = images.get(objectClass) ?? paperLookupExpression(objectClass);
    images.set(objectClass, image);
    return image;
  };
  style.layers = style.layers.map((layer) => {
    const objectClass = objectClassOf(layer) ?? '';
    if (layer.type !== 'symbol' || !layer.layout?.['icon-image']) return layer;
    const offset = RAISED_OFFSETS[objectClass];
    if (offset) {
      // No paper-chart mark has its topmark drawn in, so none is hidden.
      return { ...layer, layout: { ...layer.layout, 'icon-offset': [...offset] }, paint: {} };
    }
    if (!PAPER_DIFFERING_CLASSES.has(objectClass)) return layer;
    return { ...layer, layout: { ...layer.layout, 'icon-image': imageOf(objectClass) } };
  });
  style.metadata['zavo:symbol-set'] = 'raster';
  return style;
}

export function paperLookupExpression(classAcronym: string): ExpressionSpecification | string {
  const table = PAPER_LOOKUP[classAcronym];
  if (!table) throw new Error(`raster-style: no paper lookup for ${classAcronym}`);
  return lookupExpression(table, rasterImageId);
}

/** The picture of a paper-chart symbol, or null when nobody drew it. */
export function rasterImageId(name: string): string | null {
  const override = RASTER_SYMBOL_OVERRIDES[name];
  if (override) return override;
  if (name in RASTER_SYMBOLS) return RASTER_IMAGE_PREFIX + name;
  return name in POINT_SYMBOL_SVGS ? name : null;
}
