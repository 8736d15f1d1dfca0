/*
 * Swaps the image names in a style's symbol, fill-pattern and line-pattern layers for prefixed
 * S-101 ones where a drawing exists, then records how far that got. Each layer's value is
 * rewritten first and its names are gathered afterwards into one set per kind, so the counts
 * describe the finished style. Those counts go into the style's metadata beside the name of the
 * symbol set. Layers are replaced by copies, but the style object itself is changed and returned.
 */
import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { daymarkBoardExpression } from '../artwork/daymark-portrayal.ts';
import { S101_IMAGE_PREFIX, S101_SYMBOL_SVGS } from '../artwork/s101.ts';
import { objectClassOf } from '../language/feature-layer.ts';
import type { ChartStyle, ImageCoverage } from './chart-style.ts';

/** The revision of our S-101 drawings. */
export const S101_SOURCE_COMMIT = 'dudariva-1';

const S101_SYMBOL_NAMES: ReadonlySet<string> = new Set(Object.keys(S101_SYMBOL_SVGS));
/** No area pattern or line style has an S-101 drawing yet: those of S-52 stay. */
const S101_AREA_FILL_NAMES: ReadonlySet<string> = new Set();
const S101_LINE_STYLE_NAMES: ReadonlySet<string> = new Set();

const S52_SUBSTITUTE_SYMBOLS: ReadonlySet<string> = new Set([
  'DNGCIR01',
  'RADRFL03',
  'UWTROC01',
  'LNDMRK18',
  'LNDMRK19',
  'LIGHTHOUSE01',
  'SISTAT02',
  'TMARDEF1',
  'TMARDEF2',
  'WATTUR01',
]);

/** Draws the chart in S-101 symbols where there are any. Changes the given style. */
export function applyS101SymbolSet(style: ChartStyle): ChartStyle {
  const icons = new Set<string>();
  const fills = new Set<string>();
  const lines = new Set<string>();
  style.layers = style.layers.map((layer): LayerSpecification => {
    if (layer.type === 'symbol' && layer.layout?.['icon-image']) {
      // Daymarks drop the layer's own icon expression for the board expression, which then goes
      // through the same renaming as the others.
      const isDaymark = objectClassOf(layer) === 'DAYMAR';
      const image = s101SymbolIds(
        isDaymark ? daymarkBoardExpression() : layer.layout['icon-image'],
      );
      collectImageNames(image, icons);
      return { ...layer, layout: { ...layer.layout, 'icon-image': image } };
    }
    if (layer.type === 'fill' && layer.paint?.['fill-pattern']) {
      const pattern = s101PatternIds(layer.paint['fill-pattern'], S101_AREA_FILL_NAMES);
      collectImageNames(pattern, fills);
      return { ...layer, paint: { ...layer.paint, 'fill-pattern': pattern } };
    }
    if (layer.type === 'line' && layer.paint?.['line-pattern']) {
      const pattern = s101PatternIds(layer.paint['line-pattern'], S101_LINE_STYLE_NAMES);
      collectImageNames(pattern, lines);
      return { ...layer, paint: { ...layer.paint, 'line-pattern': pattern } };
    }
    return layer;
  });
  // Patterns are told by their prefix instead of a list, so any AP: or LC: name left unswapped
  // counts as a substitute.
  const isSubstitutePattern = (name: string) => /^(AP|LC):/.test(name);
  const coverage = {
    pointSymbols: coverageOf(icons, (name) => S52_SUBSTITUTE_SYMBOLS.has(name)),
    areaFills: coverageOf(fills, isSubstitutePattern),
    lineStyles: coverageOf(lines, isSubstitutePattern),
  };
  style.metadata['zavo:symbol-set'] = 's101';
  style.metadata['zavo:s101-source-commit'] = S101_SOURCE_COMMIT;
  // Complete means that no kind has a substitute left. A style without images is therefore
  // complete too, with 0 in every count.
  style.metadata['zavo:s101-coverage'] = {
    ...coverage,
    complete: Object.values(coverage).every(({ s52Substitute }) => s52Substitute === 0),
  };
  return style;
}

/** An image or an expression for one, with the S-101 drawing in place of each symbol that has one. */
export function s101SymbolIds<Value>(value: Value): Value {
  return s101PatternIds(value, S101_SYMBOL_NAMES);
}

export function s101PatternIds<Value>(value: Value, names: ReadonlySet<string>): Value;
export function s101PatternIds(value: unknown, names: ReadonlySet<string>): unknown {
  // Walks nested arrays and rebuilds them, so the given expression is not changed. If names holds
  // only 'A', ['case', test, 'A', 'B'] keeps its shape and only 'A' gains the prefix.
  if (Array.isArray(value)) return value.map((part) => s101PatternIds(part, names));
  return typeof value === 'string' && names.has(value) ? S101_IMAGE_PREFIX + value : value;
}

/** Adds every text of an image value: operators and attributes are never taken for a drawing. */
function collectImageNames(value: unknown, names: Set<string>): void {
  if (Array.isArray(value)) for (const part of value) collectImageNames(part, names);
  else if (typeof value === 'string' && value !== '') names.add(value);
}

/**
 * Expects names as they stand after renaming, since the prefix is what marks one as official.
 * Being a set, it counts a symbol used by several layers once.
 */
function coverageOf(
  names: ReadonlySet<string>,
  isSubstitute: (name: string) => boolean,
): ImageCoverage {
  const all = [...names];
  return {
    official: all.filter((name) => name.startsWith(S101_IMAGE_PREFIX)).length,
    s52Substitute: all.filter(isSubstitute).length,
  };
}
