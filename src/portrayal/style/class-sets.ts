import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { GEOMETRY_FILTERS, LIMITS_FILTER } from '../language/geometry-filters.ts';

/** Areas that cover the whole chart between them; drawn opaque. */
export const BAND_FILL_CLASSES: ReadonlySet<string> = new Set([
  'LNDARE',
  'DEPARE',
  'UNSARE',
  'LAKARE',
  'DRGARE',
  'SEAARE',
]);

/** Fills that have to be there before a finer cell's zoom begins, so that no gap shows. */
export const OPEN_FILL_CLASSES: ReadonlySet<string> = new Set([...BAND_FILL_CLASSES, 'RIVERS']);

/** Areas of coarse cells that would clutter a harbour, and that no boat has to heed. */
export const COARSE_CAPPED_AREA_CLASSES: ReadonlySet<string> = new Set(['BUAARE', 'ADMARE']);

/** Areas that are known by their limits; tiles may hold those apart, as lines. */
export const LIMITED_AREA_CLASSES: ReadonlySet<string> = new Set([
  'RESARE',
  'CTNARE',
  'ACHARE',
  'CBLARE',
  'PIPARE',
  'FAIRWY',
  'PRCARE',
  'PRDARE',
  'BUAARE',
  'MIPARE',
  'TESARE',
  'ADMARE',
  'COSARE',
  'CONZNE',
  'EXEZNE',
  'TSEZNE',
  'DWRTPT',
  'TWRTPT',
]);

/** What guides a boat: buoys, beacons, lights and signals. */
export const AID_CLASSES: ReadonlySet<string> = new Set([
  'BOYLAT',
  'BOYCAR',
  'BOYSPP',
  'BOYISD',
  'BOYSAW',
  'BOYINB',
  'BCNLAT',
  'BCNCAR',
  'BCNSPP',
  'BCNISD',
  'BCNSAW',
  'LIGHTS',
  'LITFLT',
  'LITVES',
  'FOGSIG',
  'RTPBCN',
  'RDOSTA',
]);

/** Land and aids never give way: the finer cell draws the same ones in the same place. */
export const DOMINANCE_EXEMPT_CLASSES: ReadonlySet<string> = new Set(['LNDARE', ...AID_CLASSES]);

/** The features of a class whose edges a line layer draws. */
export const edgeFilter = (objectClass: string): ExpressionSpecification =>
  LIMITED_AREA_CLASSES.has(objectClass) ? LIMITS_FILTER : GEOMETRY_FILTERS.fill;
