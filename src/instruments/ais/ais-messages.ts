import type { Position } from '../../lib/geodesy.ts';
import type { BitReader } from './ais-armour.ts';
import type { AisPosition, AisReport, NoPosition, VesselClass } from './ais-report.ts';

export type AisRefusal =
  | { kind: 'malformed'; messageType: number | null }
  | { kind: 'unread'; messageType: number }
  | NoPosition;

export type AisDecodeResult = { ok: true; report: AisReport } | { ok: false; reason: AisRefusal };

type Reader = (bits: BitReader, mmsi: number) => AisReport | NoPosition | 'malformed';

/** The messages that are read, by type, and how many bits each has at least. */
const MESSAGE_TYPES: ReadonlyMap<number, { minBits: number; read: Reader }> = new Map([
  [1, { minBits: 168, read: classAPosition }],
  [2, { minBits: 168, read: classAPosition }],
  [3, { minBits: 168, read: classAPosition }],
  [5, { minBits: 424, read: classAStatic }],
  [18, { minBits: 168, read: classBPosition }],
  [19, { minBits: 312, read: classBExtendedPosition }],
  [21, { minBits: 272, read: aidToNavigation }],
  [24, { minBits: 40, read: classBStatic }],
]);

const TYPE_BITS = 6;
const HEAD_BITS = 38;

/** Who sends a message, whatever its type. */
export const mmsiOf = (bits: BitReader): number | null =>
  (bits.length >= HEAD_BITS && bits.unsigned(8, 30)) || null;

export function decodeAisMessage(bits: BitReader): AisDecodeResult {
  const messageType = bits.length < TYPE_BITS ? null : bits.unsigned(0, TYPE_BITS);
  if (messageType === null || bits.length < HEAD_BITS) return malformed(messageType);
  const type = MESSAGE_TYPES.get(messageType);
  if (!type) return { ok: false, reason: { kind: 'unread', messageType } };
  if (bits.length < type.minBits) return malformed(messageType);

  const mmsi = bits.unsigned(8, 30);
  const report = type.read(bits, mmsi);
  if (report === 'malformed') return malformed(messageType);
  return report.kind === 'noPosition' ? { ok: false, reason: report } : { ok: true, report };
}

const malformed = (messageType: number | null): AisDecodeResult => ({
  ok: false,
  reason: { kind: 'malformed', messageType },
});

function classAPosition(bits: BitReader, mmsi: number) {
  return vesselPosition(bits, mmsi, 'A', 50, bits.unsigned(38, 4));
}

function classBPosition(bits: BitReader, mmsi: number) {
  return vesselPosition(bits, mmsi, 'B', 46, null);
}

function classBExtendedPosition(bits: BitReader, mmsi: number) {
  const report = vesselPosition(bits, mmsi, 'B', 46, null);
  if (report.kind === 'noPosition') return report;
  report.name = bits.text(143, 120);
  report.shipType = readShipType(bits, 263);
  return report;
}

/** Both classes send speed, accuracy, position and course as one block. */
function vesselPosition(
  bits: BitReader,
  mmsi: number,
  vesselClass: VesselClass,
  start: number,
  navigationalStatus: number | null,
): AisPosition | NoPosition {
  const position = readPosition(bits, start + 11);
  if (!position) return { kind: 'noPosition', mmsi, navigationalStatus };
  const sog = bits.unsigned(start, 10);
  const cog = bits.unsigned(start + 66, 12);
  return {
    kind: 'position',
    mmsi,
    vesselClass,
    latitude: position.latitude,
    longitude: position.longitude,
    sogKnots: sog === 1023 ? null : sog / 10,
    cogDegreesTrue: cog >= 3600 ? null : cog / 10,
    accuracyFlag: bits.unsigned(start + 10, 1) === 1,
    navigationalStatus,
    name: null,
    shipType: null,
  };
}

function classAStatic(bits: BitReader, mmsi: number) {
  return {
    kind: 'static' as const,
    mmsi,
    vesselClass: 'A' as const,
    name: bits.text(112, 120),
    callSign: bits.text(70, 42),
    shipType: readShipType(bits, 232),
  };
}

/** Two messages: the name is in one, the rest in the other. */
function classBStatic(bits: BitReader, mmsi: number) {
  const part = bits.unsigned(38, 2);
  if (part > 1 || (part === 1 && bits.length < 132)) return 'malformed' as const;
  return {
    kind: 'static' as const,
    mmsi,
    vesselClass: 'B' as const,
    name: part === 0 ? bits.text(40, 120) : null,
    callSign: part === 1 ? bits.text(90, 42) : null,
    shipType: part === 1 ? readShipType(bits, 40) : null,
  };
}

/** Aids from this type on float, and may know that they have left their place. */
const FLOATING_AID_TYPES_FROM = 20;

function aidToNavigation(bits: BitReader, mmsi: number) {
  const position = readPosition(bits, 164);
  if (!position) return { kind: 'noPosition' as const, mmsi, navigationalStatus: null };
  const aidType = bits.unsigned(38, 5);
  const knowsItsPlace = aidType >= FLOATING_AID_TYPES_FROM && bits.unsigned(253, 6) < 60;
  return {
    kind: 'aton' as const,
    mmsi,
    latitude: position.latitude,
    longitude: position.longitude,
    aidType,
    name: readAidName(bits),
    accuracyFlag: bits.unsigned(163, 1) === 1,
    virtual: bits.unsigned(269, 1) === 1,
    offPosition: knowsItsPlace ? bits.unsigned(259, 1) === 1 : null,
  };
}

const AID_NAME_CHARS = 20;

/**
 * What follows the message continues a name that fills its field, be it with the blank before the
 * next word; after a shorter name it is no text.
 */
function readAidName(bits: BitReader): string | null {
  const name = bits.rawText(43, AID_NAME_CHARS * 6);
  const isFull = name.length === AID_NAME_CHARS && !name.endsWith('  ');
  const extension = isFull ? bits.rawText(272, bits.length - 272) : '';
  return (name + extension).trim() || null;
}

/** 28 bits of longitude, then 27 of latitude. What is not known lies beyond the Earth's. */
function readPosition(bits: BitReader, start: number): Position | null {
  const longitude = bits.signed(start, 28) / 600_000;
  const latitude = bits.signed(start + 28, 27) / 600_000;
  return Math.abs(longitude) > 180 || Math.abs(latitude) > 90 ? null : { latitude, longitude };
}

const readShipType = (bits: BitReader, start: number): number | null =>
  bits.unsigned(start, 8) || null;
