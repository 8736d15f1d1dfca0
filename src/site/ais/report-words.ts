import type { AisCategory } from '../../instruments/ais/vessel-category.ts';

/** What the numbers in an AIS report mean. A number without a word of its own gives null. */

const STATUSES = [
  'Under way using engine',
  'At anchor',
  'Not under command',
  'Restricted manoeuvrability',
  'Constrained by draught',
  'Moored',
  'Aground',
  'Engaged in fishing',
  'Under way sailing',
];

const SHIP_TYPES_BY_TENS: Readonly<Record<number, string>> = {
  2: 'Wing-in-ground craft',
  4: 'High-speed craft',
  6: 'Passenger',
  7: 'Cargo',
  8: 'Tanker',
};
const SHIP_TYPES: Readonly<Record<number, string>> = {
  30: 'Fishing',
  31: 'Towing',
  32: 'Towing',
  33: 'Dredging or underwater operations',
  34: 'Diving operations',
  35: 'Military operations',
  36: 'Sailing',
  37: 'Pleasure craft',
  50: 'Pilot vessel',
  51: 'Search and rescue',
  52: 'Tug',
  53: 'Port tender',
  54: 'Anti-pollution',
  55: 'Law enforcement',
  58: 'Medical transport',
};

const AID_TYPES: Readonly<Record<number, string>> = {
  1: 'Reference point',
  2: 'Racon',
  3: 'Fixed structure off shore',
  5: 'Light, without sectors',
  6: 'Light, with sectors',
  7: 'Leading light, front',
  8: 'Leading light, rear',
  9: 'Beacon, north cardinal',
  10: 'Beacon, east cardinal',
  11: 'Beacon, south cardinal',
  12: 'Beacon, west cardinal',
  13: 'Beacon, port hand',
  14: 'Beacon, starboard hand',
  15: 'Beacon, preferred channel to port',
  16: 'Beacon, preferred channel to starboard',
  17: 'Beacon, isolated danger',
  18: 'Beacon, safe water',
  19: 'Beacon, special mark',
  20: 'North cardinal mark',
  21: 'East cardinal mark',
  22: 'South cardinal mark',
  23: 'West cardinal mark',
  24: 'Port hand mark',
  25: 'Starboard hand mark',
  26: 'Preferred channel to port',
  27: 'Preferred channel to starboard',
  28: 'Isolated danger',
  29: 'Safe water',
  30: 'Special mark',
  31: 'Light vessel, LANBY or rig',
};

export const aisStatusWord = (status: number | null): string | null =>
  (status !== null && STATUSES[status]) || null;

export const aisShipTypeWord = (shipType: number | null): string | null =>
  shipType === null || !Number.isInteger(shipType)
    ? null
    : (SHIP_TYPES_BY_TENS[Math.floor(shipType / 10)] ?? SHIP_TYPES[shipType] ?? null);

export const aisAidTypeWord = (aidType: number | null): string | null =>
  (aidType !== null && AID_TYPES[aidType]) || null;

export const AIS_CATEGORY_WORDS: Readonly<Record<AisCategory, string>> = {
  passenger: 'Passenger',
  cargo: 'Cargo',
  tanker: 'Tanker',
  highSpeed: 'High-speed craft',
  special: 'Tug & special craft',
  fishing: 'Fishing',
  pleasure: 'Pleasure & sailing',
  unspecified: 'Type not reported',
};
