import { AID_CLASS_NAMES } from '../../portrayal/aids/aid-classes.ts';

/** How an object is told of; the most pressing first. */
export type InspectKind = 'danger' | 'navaid' | 'bridge' | 'cable' | 'object' | 'area';

const DANGERS = ['WRECKS', 'OBSTRN', 'UWTROC'];
/** Beside overhead cables, what an anchor would find on the seabed. */
const CABLES = ['CBLOHD', 'PIPOHD', 'CBLSUB', 'PIPSOL'];
/** Neither aids nor areas, and a keel or a mast meets them all the same. */
const OBJECTS = [
  ...['PILPNT', 'PYLONS', 'FSHFAC', 'WATTUR', 'WEDKLP', 'CGUSTA', 'SISTAW', 'RETRFL', 'NEWOBJ'],
  ...['SLCONS', 'PONTON', 'GATCON', 'DAMCON', 'LOKBSN', 'DYKCON', 'CAUSWY', 'TUNNEL'],
];
/** Lines on the water, of which their looks don't tell what they are. */
const ROUTES = ['RECTRC', 'NAVLNE', 'FERYRT'];
const AREAS = [
  ...['RESARE', 'ACHARE', 'CTNARE', 'FAIRWY', 'DMPGRD', 'MIPARE', 'PRCARE', 'TSSLPT', 'TSELNE'],
  ...['ISTZNE', 'OSPARE', 'MARCUL', 'CBLARE', 'PIPARE', 'PIPOHD', 'BERTHS', 'BUISGL', 'SILTNK'],
  ...['HULKES', 'DRYDOC', 'FLODOC', 'LOGPON', 'AIRARE', 'COALNE', 'DEPCNT', 'RIVERS', 'CANALS'],
  ...['LAKARE', 'RAPIDS', 'WATFAL', 'LNDARE'],
  ...['TWRTPT', 'DWRTPT', 'TSSRON', 'TSEZNE', 'SEAARE', 'LNDRGN', 'BUAARE', 'UNSARE'],
  ...['ADMARE', 'TESARE', 'CONZNE', 'EXEZNE', 'M_QUAL', 'M_NPUB'],
];
/** These classes have no entry of their own: the card's charted depth covers them. */
const DEPTHS = ['DEPARE', 'DRGARE'];

const KINDS: ReadonlyMap<string, InspectKind | null> = new Map<string, InspectKind | null>([
  ...AREAS.map((name) => [name, 'area'] as const),
  ...DEPTHS.map((name) => [name, null] as const),
  ...CABLES.map((name) => [name, 'cable'] as const),
  ...[...OBJECTS, ...ROUTES].map((name) => [name, 'object'] as const),
  ['BRIDGE', 'bridge'],
  ...Object.keys(AID_CLASS_NAMES).map((name) => [name, 'navaid'] as const),
  ...DANGERS.map((name) => [name, 'danger'] as const),
]);

/** Null for what has no entry of its own. */
export const inspectKindOf = (objectClass: string): InspectKind | null =>
  KINDS.get(objectClass) ?? null;
