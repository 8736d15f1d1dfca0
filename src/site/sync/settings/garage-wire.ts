import {
  isFiniteNumber,
  isRecord,
  listOf,
  parseJson,
  readEach,
  textOrNull,
} from '../../../lib/unknown-values.ts';
import {
  type BoatRecord,
  createBoat,
  normaliseBoat,
  parseBoatVesselType,
} from '../../boats/boat.ts';

/** All boats of an account travel as one setting, whose text is the same on every device. */
export const GARAGE_WIRE_KEY = 'boat.garage';
/** The bytes that the garage may take of the 4096 that a setting may have. */
export const GARAGE_CLIENT_BYTE_BUDGET = 3_600;

export interface GarageContent {
  boats: readonly BoatRecord[];
  tombstones: readonly GarageTombstone[];
}

/** A deletion, so that the boat doesn't come back. */
export interface GarageTombstone {
  id: string;
  deletedAt: number;
  /** In seconds, as another device wrote it. */
  wireDeletedAt: number | null;
}

type Json = Readonly<Record<string, unknown>>;

const MEASURES = [
  'loaMeters',
  'beamMeters',
  'draftMeters',
  'underKeelMarginMeters',
  'airDraftMeters',
] as const;

export const encodeGarage = ({ boats, tombstones }: GarageContent): string =>
  canonicalStringify({
    boats: boats.map(encodeWireBoat).sort(byId),
    tombstones: tombstones
      .map((each) => ({ deletedAt: tombstoneStampSeconds(each), id: each.id.toUpperCase() }))
      .sort(byId),
  });

/** Null for a text that is no garage. */
export function parseGarage(text: string): GarageContent | null {
  const garage = parseJson(text);
  if (!isRecord(garage)) return null;
  if (!Array.isArray(garage.boats) && !Array.isArray(garage.tombstones)) return null;
  return {
    boats: readEach(garage.boats, decodeWireBoat),
    tombstones: listOf(garage.tombstones)
      .filter(isRecord)
      .flatMap(({ id, deletedAt }) =>
        typeof id === 'string' && isFiniteNumber(deletedAt)
          ? [{ id: id.toLowerCase(), deletedAt: msOf(deletedAt), wireDeletedAt: deletedAt }]
          : [],
      ),
  };
}

/** What another client has put there goes back as it came, as long as nobody changes it here. */
function encodeWireBoat(boat: BoatRecord): Json {
  const raw = boat.wireRaw ?? {};
  const before = decodeWireBoat(raw);
  const wire: Record<string, unknown> = { ...raw, id: boat.id.toUpperCase() };
  for (const field of ['name', 'type'] as const) {
    if (before?.[field] !== boat[field] || typeof raw[field] !== 'string')
      wire[field] = boat[field];
  }
  for (const field of MEASURES) {
    const metres = boat[field];
    const sent = figureAsSent(metres);
    if (sent === null) delete wire[field];
    else wire[field] = sent;
  }
  if (boat.propulsion === 'power') wire.prop = 'power';
  else delete wire.prop;
  if (before?.vesselType !== boat.vesselType) {
    if (boat.vesselType) wire.vt = boat.vesselType;
    else delete wire.vt;
  }
  for (const field of ['createdAt', 'updatedAt'] as const) {
    wire[field] = exactSeconds(raw[field], boat[field]);
  }
  const figures = isRecord(raw.perf)
    ? Object.entries(raw.perf).flatMap(([name, value]) =>
        isFiniteNumber(value) ? [[name, roundFigure(value)] as const] : [],
      )
    : [];
  if (figures.length > 0) wire.perf = Object.fromEntries(figures);
  else delete wire.perf;
  if (wire.conf !== false) delete wire.conf;
  return wire;
}

function decodeWireBoat(wire: unknown): BoatRecord | null {
  if (!isRecord(wire)) return null;
  const { id, createdAt, updatedAt } = wire;
  if (typeof id !== 'string' || !isFiniteNumber(createdAt) || !isFiniteNumber(updatedAt)) {
    return null;
  }
  const measures = Object.fromEntries(
    MEASURES.map((field) => [field, isFiniteNumber(wire[field]) ? wire[field] : null]),
  );
  const boat = createBoat(
    {
      ...measures,
      id: id.toLowerCase(),
      name: textOrNull(wire.name) ?? '',
      type: textOrNull(wire.type) ?? '',
      vesselType: parseBoatVesselType(textOrNull(wire.vt)),
    },
    0,
  );
  return normaliseBoat({
    ...boat,
    propulsion: wire.prop === 'power' ? 'power' : 'sail',
    createdAt: msOf(createdAt),
    updatedAt: msOf(updatedAt),
    wireRaw: { ...wire },
  });
}

/** Another client may write more digits than whole milliseconds; ages are compared with all of them. */
export const boatStampSeconds = ({ wireRaw, updatedAt }: BoatRecord): number =>
  exactSeconds(wireRaw?.updatedAt, updatedAt);

export const tombstoneStampSeconds = ({ wireDeletedAt, deletedAt }: GarageTombstone): number =>
  exactSeconds(wireDeletedAt, deletedAt);

/** As the backend counts it: the text as a JSON literal with escaped slashes. */
export const garageSyncedValueByteCount = (garage: string): number =>
  new TextEncoder().encode(JSON.stringify(garage).replaceAll('/', '\\/')).length;

function canonicalStringify(value: unknown): string {
  const sorted = (_key: string, part: unknown) =>
    isRecord(part)
      ? Object.fromEntries(Object.entries(part).sort(([one], [other]) => (one < other ? -1 : 1)))
      : part;
  return JSON.stringify(value, sorted).replaceAll('/', '\\/');
}

const exactSeconds = (wire: unknown, ms: number): number =>
  isFiniteNumber(wire) && msOf(wire) === ms ? wire : ms / 1000;

const msOf = (seconds: number): number => Math.round(seconds * 1000);

export const figureAsSent = (value: number | null): number | null =>
  isFiniteNumber(value) ? roundFigure(value) : null;

/** Half away from zero. */
const roundFigure = (value: number): number =>
  (Math.sign(value) * Math.round(Math.abs(value) * 10_000)) / 10_000;

function byId(one: Json, other: Json): number {
  const [a, b] = [String(one.id ?? ''), String(other.id ?? '')];
  return a < b ? -1 : a > b ? 1 : 0;
}
