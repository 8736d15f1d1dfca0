import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { ColourToken } from '../catalogue/colour-tables.ts';
import { lineStylePaint } from '../catalogue/line-style-paint.ts';
import { OBJECT_CLASSES } from '../catalogue/object-classes.ts';
import type { FeatureLayer } from '../language/feature-layer.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { scaminToZoom } from './scamin.ts';

/** A layer that a class draws beside its main one. */
export interface Companion {
  suffix: string;
  type: FeatureLayer['type'];
  /** The geometry of the features it draws, by the layer type that usually does. */
  features: FeatureLayer['type'];
  role: string;
  /** Colours are tokens. */
  paint: Readonly<Record<string, unknown>>;
  layout?: Readonly<Record<string, unknown>>;
  lineStyle?: string;
  /** From this zoom on, something else shows the same. */
  untilZoom?: number;
}

/** Land has its coastline; an outline would show where cells end. */
const OUTLINED_FILL_CLASSES: ReadonlySet<string> = new Set([
  'DEPARE',
  'DRGARE',
  'LAKARE',
  'RIVERS',
  'CANALS',
  'BUAARE',
  'RESARE',
  'ACHARE',
  'FAIRWY',
  'TESARE',
  'MIPARE',
  'PRCARE',
  'PYLONS',
]);

const AREA_BOUNDARY_STYLES: Readonly<Record<string, Companion>> = {
  CBLARE: {
    ...edge('boundary', 'boundary', lineStylePaint('CBLARE51')),
    lineStyle: 'CBLARE51',
  },
  PIPARE: edge('boundary', 'boundary', {
    'line-color': 'PIPLN',
    'line-width': 1,
    'line-dasharray': [4, 2],
    'line-opacity': 0.85,
  }),
  ACHARE: edge('boundary', 'boundary', {
    'line-color': 'CHMGD',
    'line-width': 0.8,
    'line-dasharray': [3, 2],
    'line-opacity': 0.7,
  }),
  DRGARE: edge('boundary', 'boundary', {
    'line-color': 'DEPCN',
    'line-width': 0.9,
    'line-dasharray': [4, 3],
    'line-opacity': 0.75,
  }),
};

const CONTOURS_FROM = scaminToZoom(OBJECT_CLASSES.get('DEPCNT')?.scamin);

/** The edges of a class whose main layer fills its areas. */
export function areaCompanions(objectClass: string): Companion[] {
  const outline = edge('outline', 'outline', {
    'line-color': objectClass === 'DEPARE' ? 'CHGRD' : 'CHGRF',
    'line-width': 0.3,
    'line-opacity': 0.4,
  });
  const boundary = AREA_BOUNDARY_STYLES[objectClass];
  // The ends of cells would show, too, so contours take over as soon as there are any.
  const untilZoom = objectClass === 'DEPARE' ? CONTOURS_FROM : undefined;
  return [
    ...(OUTLINED_FILL_CLASSES.has(objectClass) ? [{ ...outline, untilZoom }] : []),
    ...(boundary ? [boundary] : []),
  ];
}

/** Features of a class whose geometry its main layer does not draw. */
export const GEOMETRY_COMPANIONS: Readonly<Record<string, readonly Companion[]>> = {
  LNDARE: [
    dots('LANDA', [12, 1.8], [14, 2.4], [17, 3.6], ['CHBLK', 0.8]),
    lines('line', 'CSTLN', zoomRamp([8, 0.6], [14, 1.4])),
  ],
  BUAARE: [dots('CHGRF', [8, 1.5], [12, 2.5], [16, 4], ['CHBLK', 0.6])],
  RIVERS: [lines('line', 'DEPMD', zoomRamp([8, 0.5], [14, 1.2]))],
  BUISGL: [areas('CHBRN', 0.55), areaEdges('CHBLK', 0.4)],
  BRIDGE: [areas('CHBRN', 0.35), areaEdges('CHBLK', 1)],
  PYLONS: [dots('CHBRN', [12, 1.8], [14, 2.6], [17, 3.8], ['CHBLK', 0.8])],
  WEDKLP: [dots('CHGRN', [10, 1.5], [14, 2.5], [17, 4], ['CHBLK', 0.5], 0.7)],
  SLOGRD: [dots('CHBRN', [12, 1.4], [14, 2], [17, 3], ['CHBLK', 0.4], 0.7)],
  RUNWAY: [lines('line', 'CHGRF', zoomRamp([10, 0.6], [14, 1.2], [17, 2]))],
  FORSTC: [lines('line', 'CHBLK', zoomRamp([10, 0.6], [14, 1.2], [17, 1.8]))],
  FSHFAC: [
    dots('CHBLK', [12, 1.4], [14, 2], [17, 2.8], ['CHBLK', 0.4]),
    lines('line', 'DEPCN', 1, [3, 2]),
  ],
  OBSTRN: [
    areas('CHBLK', 0.1),
    areaEdges('CHBLK', zoomRamp([8, 0.8], [14, 1.4]), { dashes: [3, 2] }),
    lines('line', 'CHBLK', 1.2, [3, 2]),
  ],
  SLCONS: [
    areas('CHBRN', 0.5),
    areaEdges('CHBLK', 0.6),
    dots('CHBRN', [12, 1.6], [14, 2.2], [17, 3.2], ['CHBLK', 0.6]),
  ],
  PRDARE: [dots('CHMGD', [8, 2], [14, 3.5], [17, 5], ['CHBLK', 0.8], 0.35)],
  CTNARE: [dots('LITYW', [10, 1.8], [14, 2.6], [17, 4], ['CHMGD', 1.2])],
  WRECKS: [areas('CHBLK', 0.08), areaEdges('CHBLK', 1, { dashes: [3, 2] })],
  WATTUR: [areas('CHBLK', 0.05)],
  MAGVAR: [dots('CHMGD', [6, 1], [9, 1.5], [12, 2], ['CHBLK', 0.4], 0.4)],
  DMPGRD: [dots('LITYW', [10, 1.5], [14, 2.5], [17, 3.6], ['CHBLK', 0.5], 0.7)],
  DAMCON: [areas('CHBRN', 0.4), areaEdges('CHBLK', 0.6, { role: 'outline' })],
  GATCON: [areas('CHBRN', 0.4), areaEdges('CHBLK', 0.6, { role: 'outline' })],
  CANALS: [areas('DEPMS', 0.5)],
  PILBOP: [areas('CHMGD', 0.1), areaEdges('CHMGD', 0.8, { dashes: [4, 2], role: 'outline' })],
  HRBFAC: [areas('TRFCD', 0.15)],
  MARCUL: [
    dots('CHBRN', [12, 1.2], [14, 1.8], [17, 2.6], ['CHBLK', 0.4], 0.6),
    lines('line', 'CHBLK', 0.5, [2, 2]),
    areaEdges('DEPCN', 1, { dashes: [3, 2] }),
  ],
  RECTRC: [areas('TRFCD', 0.05)],
  PONTON: [lines('line', 'DEPCN', 1.5)],
  SILTNK: [centredSymbol('TNKCON02', 0.6)],
  ACHBRT: [centredSymbol('ACHARE02', 0.5)],
  BERTHS: [{ ...dots('CHBLK', [12, 1.5], [14, 2.2], [17, 3], ['CHBLK', 0.5]), suffix: 'circle' }],
  TUNNEL: [lines('linestring', 'CHGRD', 1, [2, 2])],
};

type Width = number | ExpressionSpecification;
type Stop = readonly [zoom: number, radius: number];

function dots(
  colour: ColourToken,
  far: Stop,
  middle: Stop,
  near: Stop,
  [strokeColour, strokeWidth]: readonly [ColourToken, number],
  opacity?: number,
): Companion {
  return {
    suffix: 'point',
    type: 'circle',
    features: 'circle',
    role: 'point',
    paint: {
      'circle-color': colour,
      'circle-radius': zoomRamp(far, middle, near),
      'circle-stroke-color': strokeColour,
      'circle-stroke-width': strokeWidth,
      ...(opacity !== undefined && { 'circle-opacity': opacity }),
    },
  };
}

function lines(suffix: string, colour: ColourToken, width: Width, dashes?: number[]): Companion {
  const paint = linePaint(colour, width, dashes);
  return { suffix, type: 'line', features: 'line', role: 'line', paint };
}

function areas(colour: ColourToken, opacity: number): Companion {
  const paint = { 'fill-color': colour, 'fill-opacity': opacity };
  return { suffix: 'polygon', type: 'fill', features: 'fill', role: 'polygon', paint };
}

function areaEdges(
  colour: ColourToken,
  width: Width,
  { dashes, role = 'polygon-outline' }: { dashes?: number[]; role?: string } = {},
): Companion {
  return edge('polygon-outline', role, linePaint(colour, width, dashes));
}

function edge(suffix: string, role: string, paint: Companion['paint']): Companion {
  return { suffix, type: 'line', features: 'fill', role, paint };
}

function linePaint(colour: ColourToken, width: Width, dashes?: number[]): Companion['paint'] {
  return {
    'line-color': colour,
    'line-width': width,
    ...(dashes && { 'line-dasharray': dashes }),
  };
}

function centredSymbol(image: string, size: number): Companion {
  return {
    suffix: 'symbol-polygon',
    type: 'symbol',
    features: 'fill',
    role: 'symbol-polygon',
    paint: {},
    layout: {
      'icon-image': image,
      'icon-size': size,
      'icon-allow-overlap': true,
      'icon-ignore-placement': false,
      'symbol-placement': 'point',
    },
  };
}
