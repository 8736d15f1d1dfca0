import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { type ClassStyle, OBJECT_CLASSES } from '../catalogue/object-classes.ts';
import { depthAreaFill } from '../expressions/depth-area-fill.ts';
import { vegetationPatternExpression } from '../expressions/vegetation-pattern.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { capLuminance, NIGHT_CEILING, NIGHT_INK } from '../palette-light.ts';
import { BAND_FILL_CLASSES, LIMITED_AREA_CLASSES } from './class-sets.ts';
import { symbolImageFor } from './class-symbols.ts';
import { scaminToZoom } from './scamin.ts';

export interface ClassLayerOptions {
  /** Metres. */
  safetyContour?: number;
}

type StyleProperties = Record<string, unknown>;

export interface ClassLayerStyle {
  type: ClassStyle['type'];
  paint: StyleProperties;
  /** Layout properties of the class's symbol layer. */
  layout?: StyleProperties;
  minzoom?: number;
}

const COLOUR_TOKEN = /^[A-Z]{4,5}\d?$/;

/** Line widths at zoom 8 and 14. */
const LINE_WIDTH_RAMPS: Readonly<Record<string, readonly [number, number]>> = {
  DEPCNT: [0.3, 0.8],
  COALNE: [0.5, 1.5],
  SLCONS: [0.6, 1.5],
  TSSBND: [0.5, 1],
  BRIDGE: [1, 2],
  DAMCON: [1, 2],
};

const OVERHEAD_CLASSES = ['CBLOHD', 'cblohd', 'PIPOHD'];
const IN_WATER_CLASSES = ['OBSTRN', 'WRECKS', 'SLCONS'];

/** The main layer of a class in the colours of one table, or null for a class we do not know. */
export function resolveLayerStyle(
  objectClass: string,
  table: ColourTableName,
  options: ClassLayerOptions = {},
): ClassLayerStyle | null {
  const entry = OBJECT_CLASSES.get(objectClass);
  if (!entry) return null;
  const { style } = entry;
  if (style.type === 'symbol') {
    const layout = {
      'icon-image': symbolImageFor(objectClass),
      'icon-ignore-placement': false,
      ...style.layout,
    };
    return { type: 'symbol', paint: {}, layout };
  }
  const paint = resolveClassPaint(objectClass, { ...style.paint }, style.type, table, options);
  if (style.type === 'fill' && BAND_FILL_CLASSES.has(objectClass)) paint['fill-opacity'] = 1;
  const widths = style.type === 'line' && LINE_WIDTH_RAMPS[objectClass];
  if (widths) paint['line-width'] = zoomRamp([8, widths[0]], [14, widths[1]]);
  // Quays and sea walls are a part of the coast, which would have gaps without them.
  const minzoom = objectClass === 'SLCONS' ? undefined : scaminToZoom(entry.scamin);
  return { type: style.type, paint, ...(minzoom !== undefined && { minzoom }) };
}

/** A class's paint with colours in place of tokens. */
export function resolveClassPaint(
  objectClass: string,
  paint: Readonly<StyleProperties>,
  type: ClassStyle['type'],
  table: ColourTableName,
  { safetyContour }: ClassLayerOptions = {},
): StyleProperties {
  const resolved: StyleProperties = Object.fromEntries(
    Object.entries(paint).map(([property, value]) => [
      property,
      typeof value === 'string' && COLOUR_TOKEN.test(value)
        ? classColour(objectClass, property, value, table)
        : value,
    ]),
  );
  // Few cables have their clearance beside them, and by night their own colour sinks in the water.
  if (table === 'NIGHT' && OVERHEAD_CLASSES.includes(objectClass)) {
    resolved['line-color'] = NIGHT_INK;
  }
  if (type !== 'fill') return resolved;
  // Smooth edges overlap: where an area goes on in the next chart, a seam would show.
  if (LIMITED_AREA_CLASSES.has(objectClass)) resolved['fill-antialias'] = false;
  if (objectClass === 'DEPARE') resolved['fill-color'] = depthAreaFill(table, safetyContour);
  if (objectClass === 'DRGARE') {
    resolved['fill-color'] = dredgedAreaFill(table, safetyContour);
  }
  if (objectClass === 'VEGATN') resolved['fill-pattern'] = vegetationPatternExpression();
  return resolved;
}

/** The colour of a token, or one that can be told from the water in dim light. */
export function classColour(
  objectClass: string,
  property: string,
  token: string,
  table: ColourTableName,
): string {
  // Limits and routes are magenta, which by night is as dark as deep water: they keep the hue of day.
  if (table === 'NIGHT' && property === 'line-color' && (token === 'TRFCD' || token === 'CHMGD')) {
    return capLuminance(resolveColourToken(token, 'DAY'), NIGHT_CEILING);
  }
  // At dusk, ink is as light as water.
  const isLost = table === 'DUSK' && token === 'CHBLK' && IN_WATER_CLASSES.includes(objectClass);
  return resolveColourToken(isLost ? 'DEPCN' : token, table);
}

/** The fill by the least depth; a dredged area without one is coloured as fairly deep. */
function dredgedAreaFill(
  table: ColourTableName,
  safetyContour: number | undefined,
): ExpressionSpecification {
  return [
    'case',
    ['any', ['has', 'DRVAL1'], ['has', 'drval1']],
    depthAreaFill(table, safetyContour),
    resolveColourToken('DEPMD', table),
  ];
}
