import { KNOTS_PER_MPS, toDegrees } from '../../lib/geodesy.ts';
import { READ_SET } from '../n2k/canboat/read-set.ts';
import { readNumber, readText } from '../n2k/decode.ts';
import type { NumberField, TextField } from '../n2k/field.ts';
import type { N2kMessage } from '../n2k/frame.ts';
import { verdictOfPgn } from '../n2k/pgn-policy.ts';
import type { AisPosition, AisReport, NoPosition, VesselClass } from './ais-report.ts';

export type N2kAisOutcome =
  | { kind: 'report'; report: AisReport }
  | { kind: 'refused' | 'notVessel' | 'notAis' | 'malformed' }
  | { kind: 'ownShip'; mmsi: number | null }
  | NoPosition;

/** What a whole message says. */
export function decodeN2kAis({ pgn, data }: N2kMessage): N2kAisOutcome {
  switch (verdictOfPgn(pgn)) {
    case 'refused':
      return { kind: 'refused' };
    case 'notDrawn':
      return { kind: 'notVessel' };
    default:
      return DECODERS.get(pgn)?.(data) ?? { kind: 'notAis' };
  }
}

const DECODERS: ReadonlyMap<number, (data: Uint8Array) => N2kAisOutcome> = new Map([
  [129038, decoder(READ_SET[129038], classAPosition)],
  [129039, decoder(READ_SET[129039], classBPosition)],
  [129040, decoder(READ_SET[129040], classBExtendedPosition)],
  [129794, decoder(READ_SET[129794], classAStatic)],
  [129809, decoder(READ_SET[129809], classBName)],
  [129810, decoder(READ_SET[129810], classBStatic)],
]);

interface Head {
  userId: NumberField;
  aisTransceiverInformation: NumberField;
}

/** The transceiver codes of what the boat's own transponder sends or keeps to itself. */
const OWN_SHIP_FROM = 2;
const OWN_SHIP_TO = 4;

function decoder<Fields extends Head>(
  fields: Fields,
  read: (data: Uint8Array, fields: Fields, mmsi: number) => AisReport | NoPosition,
) {
  return (data: Uint8Array): N2kAisOutcome => {
    const transceiver = readNumber(data, fields.aisTransceiverInformation) ?? 0;
    const mmsi = readNumber(data, fields.userId);
    if (transceiver >= OWN_SHIP_FROM && transceiver <= OWN_SHIP_TO)
      return { kind: 'ownShip', mmsi };
    if (mmsi === null) return { kind: 'malformed' };
    const report = read(data, fields, mmsi);
    return report.kind === 'noPosition' ? report : { kind: 'report', report };
  };
}

type FieldsOf<Pgn extends keyof typeof READ_SET> = (typeof READ_SET)[Pgn];

function classAPosition(data: Uint8Array, fields: FieldsOf<129038>, mmsi: number) {
  const report = readPosition(data, fields, mmsi, 'A');
  report.navigationalStatus = readNumber(data, fields.navStatus);
  return report;
}

function classBPosition(data: Uint8Array, fields: FieldsOf<129039>, mmsi: number) {
  return readPosition(data, fields, mmsi, 'B');
}

function classBExtendedPosition(data: Uint8Array, fields: FieldsOf<129040>, mmsi: number) {
  const report = readPosition(data, fields, mmsi, 'B');
  if (report.kind === 'noPosition') return report;
  report.name = readName(data, fields.name);
  report.shipType = readShipType(data, fields.typeOfShip);
  return report;
}

function classAStatic(data: Uint8Array, fields: FieldsOf<129794>, mmsi: number): AisReport {
  return {
    kind: 'static',
    mmsi,
    vesselClass: 'A',
    name: readName(data, fields.name),
    callSign: readName(data, fields.callsign),
    shipType: readShipType(data, fields.typeOfShip),
  };
}

function classBName(data: Uint8Array, fields: FieldsOf<129809>, mmsi: number): AisReport {
  const name = readName(data, fields.name);
  return { kind: 'static', mmsi, vesselClass: 'B', name, callSign: null, shipType: null };
}

function classBStatic(data: Uint8Array, fields: FieldsOf<129810>, mmsi: number): AisReport {
  return {
    kind: 'static',
    mmsi,
    vesselClass: 'B',
    name: null,
    callSign: readName(data, fields.callsign),
    shipType: readShipType(data, fields.typeOfShip),
  };
}

function readPosition(
  data: Uint8Array,
  fields: FieldsOf<129039>,
  mmsi: number,
  vesselClass: VesselClass,
): AisPosition | NoPosition {
  const latitude = asSentByRadio(readNumber(data, fields.latitude), 90);
  const longitude = asSentByRadio(readNumber(data, fields.longitude), 180);
  if (latitude === null || longitude === null)
    return { kind: 'noPosition', mmsi, navigationalStatus: null };
  const sog = readNumber(data, fields.sog);
  const cog = readNumber(data, fields.cog);
  return {
    kind: 'position',
    mmsi,
    vesselClass,
    latitude,
    longitude,
    sogKnots: sog === null ? null : inTenths(sog * KNOTS_PER_MPS) / 10,
    cogDegreesTrue: cog === null ? null : (inTenths(toDegrees(cog)) % 3600) / 10,
    accuracyFlag: readNumber(data, fields.positionAccuracy) === 1,
    navigationalStatus: null,
    name: null,
    shipType: null,
  };
}

/** Degrees in the steps of the radio message that they come from; null beyond the Earth's. */
function asSentByRadio(degrees: number | null, limit: number): number | null {
  if (degrees === null) return null;
  const sent = Math.round(degrees * 600_000) / 600_000;
  return Math.abs(sent) > limit ? null : sent;
}

const inTenths = (value: number): number => Math.round(value * 10);

const readShipType = (data: Uint8Array, field: NumberField): number | null =>
  readNumber(data, field) || null;

const readName = (data: Uint8Array, field: TextField): string | null =>
  readText(data, field)?.split('@')[0]?.trim() || null;
