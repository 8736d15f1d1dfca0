import { AID_CLASS_NAMES } from './aid-classes.ts';

/** Aids that are also charted under a layer of their points alone. */
const AIDS_WITH_POINT_LAYER = new Set([
  'LIGHTS',
  'MORFAC',
  'LNDMRK',
  'SISTAT',
  'PILBOP',
  'CRANES',
  'OFSPLF',
]);

/** The geometries under which an area, line or structure class has layers beside its bare one. */
const AREA_CLASSES: readonly (readonly [acronym: string, ...geometries: string[]])[] = [
  ['DEPARE', 'polygon'],
  ['OBSTRN', 'polygon', 'point'],
  ['WRECKS', 'polygon', 'point'],
  ['RESARE', 'polygon'],
  ['ACHARE', 'polygon'],
  ['CTNARE', 'polygon'],
  ['DRGARE', 'polygon'],
  ['FAIRWY', 'polygon'],
  ['DMPGRD', 'polygon'],
  ['MIPARE', 'polygon'],
  ['PRCARE', 'polygon'],
  ['TSSLPT', 'polygon'],
  ['TSELNE', 'line'],
  ['ISTZNE', 'polygon'],
  ['OSPARE', 'polygon'],
  ['MARCUL', 'polygon'],
  ['CBLARE', 'polygon'],
  ['PIPARE', 'polygon'],
  ['CBLSUB', 'line'],
  ['CBLOHD', 'line'],
  ['PIPSOL', 'line'],
  ['PIPOHD', 'line'],
  ['BERTHS', 'line'],
  ['DAMCON', 'line'],
  ['FERYRT', 'line'],
  ['RECTRC', 'line'],
  ['BUISGL', 'polygon', 'point'],
  ['SILTNK', 'polygon', 'point'],
  ['HULKES', 'polygon', 'point'],
  ['DRYDOC', 'polygon'],
  ['FLODOC', 'polygon'],
  ['PONTON', 'polygon'],
  ['GATCON', 'polygon', 'point'],
  ['LOGPON', 'polygon'],
  ['AIRARE', 'polygon'],
  ['SLCONS', 'polygon', 'line', 'point'],
  ['COALNE', 'line'],
  ['DEPCNT', 'line'],
  ['RIVERS', 'polygon', 'line'],
  ['CANALS', 'polygon', 'line'],
  ['LAKARE', 'polygon'],
  ['RAPIDS', 'polygon', 'point'],
  ['WATFAL', 'polygon', 'point'],
  ['LNDARE', 'polygon'],
];

/** The layers whose features read as aids to navigation. */
export const AID_LAYER_IDS: readonly string[] = Object.keys(AID_CLASS_NAMES).flatMap((acronym) =>
  AIDS_WITH_POINT_LAYER.has(acronym)
    ? [`enc-${acronym}`, `enc-${acronym}-point`]
    : [`enc-${acronym}`],
);

export const BUOY_BEACON_LAYER_IDS: readonly string[] = [
  'enc-BOYLAT',
  'enc-BOYCAR',
  'enc-BOYSPP',
  'enc-BOYISD',
  'enc-BOYSAW',
  'enc-BCNLAT',
  'enc-BCNCAR',
  'enc-BCNSPP',
  'enc-BCNISD',
  'enc-BCNSAW',
];

export const BRIDGE_LAYER_IDS: readonly string[] = [
  'enc-BRIDGE-midpoint',
  'enc-BRIDGE',
  'enc-BRIDGE-line',
  's52-BRIDGE-polygon',
  's52-BRIDGE-polygon-outline',
];

/** The layers whose features read as areas, lines and structures around a point. */
export const AREA_LAYER_IDS: readonly string[] = AREA_CLASSES.flatMap(
  ([acronym, ...geometries]) => [
    `enc-${acronym}`,
    ...geometries.map((geometry) => `enc-${acronym}-${geometry}`),
  ],
);

/** The object class in a layer id: "LIGHTS" for "enc-LIGHTS-point", a bare class unchanged. */
export function classOfLayer(layerId: string): string {
  return layerId
    .replace(/^(enc|s52)-/, '')
    .replace(/-(point|line|polygon|midpoint)(-outline)?$/, '');
}
