/** How a constituent follows the slow turning of the moon's orbit; the rules stand in `node-factors.ts`. */
export type NodeRule =
  'unity' | 'm2' | 'o1' | 'k1' | 'k2' | 'l2' | 'm1' | 'j1' | 'oo1' | 'mm' | 'mf';

/** Multipliers of T, s, h, p and p1, a constant in degrees, and the node rule. */
type Constituent = readonly [
  t: number,
  s: number,
  h: number,
  p: number,
  p1: number,
  constant: number,
  node: NodeRule,
];

/**
 * Each row is read by position, so two swapped multipliers still compile and just give a wrong
 * tide. The row's angle is the sum of multiplier times longitude, plus the constant. M2 is 2T - 2s
 * + 2h; T gains 15 degrees an hour, s about 0.549 and h about 0.041, which makes 30 - 1.098 +
 * 0.082, or 28.984 degrees an hour. The first number is thus roughly the cycles in a day, and 0
 * marks the slow tides such as MM and SA. `satisfies` checks the rows yet keeps their literal
 * keys, so that COMPOUND can name only members that stand here.
 */
const SIMPLE = {
  M2: [2, -2, 2, 0, 0, 0, 'm2'],
  S2: [2, 0, 0, 0, 0, 0, 'unity'],
  N2: [2, -3, 2, 1, 0, 0, 'm2'],
  K2: [2, 0, 2, 0, 0, 0, 'k2'],
  L2: [2, -1, 2, -1, 0, 180, 'l2'],
  T2: [2, 0, -1, 0, 1, 0, 'unity'],
  R2: [2, 0, 1, 0, -1, 180, 'unity'],
  LAM2: [2, -1, 0, 1, 0, 180, 'm2'],
  MU2: [2, -4, 4, 0, 0, 0, 'm2'],
  NU2: [2, -3, 4, -1, 0, 0, 'm2'],
  '2N2': [2, -4, 2, 2, 0, 0, 'm2'],
  K1: [1, 0, 1, 0, 0, -90, 'k1'],
  O1: [1, -2, 1, 0, 0, 90, 'o1'],
  P1: [1, 0, -1, 0, 0, 90, 'unity'],
  Q1: [1, -3, 1, 1, 0, 90, 'o1'],
  '2Q1': [1, -4, 1, 2, 0, 90, 'o1'],
  RHO: [1, -3, 3, -1, 0, 90, 'o1'],
  SIGMA1: [1, -4, 3, 0, 0, 90, 'o1'],
  J1: [1, 1, 1, -1, 0, -90, 'j1'],
  CHI1: [1, -1, 3, -1, 0, -90, 'j1'],
  THETA1: [1, 1, -1, 1, 0, -90, 'j1'],
  OO1: [1, 2, 1, 0, 0, -90, 'oo1'],
  M1: [1, -1, 1, 1, 0, -90, 'm1'],
  S1: [1, 0, 0, 0, 0, 0, 'unity'],
  M3: [3, -3, 3, 0, 0, 180, 'm2'],
  MM: [0, 1, 0, -1, 0, 0, 'mm'],
  MF: [0, 2, 0, 0, 0, 0, 'mf'],
  SA: [0, 0, 1, 0, 0, 0, 'unity'],
  SSA: [0, 0, 2, 0, 0, 0, 'unity'],
} as const satisfies Record<string, Constituent>;

/**
 * Tides of shallow water, made of others: how often each goes in. Where a name has both L and N,
 * M2 stands for them twice: only so do predictions reach the highest and lowest published tides.
 */
const COMPOUND: Record<string, Partial<Record<keyof typeof SIMPLE, number>>> = {
  MSF: { S2: 1, M2: -1 },

  MP1: { M2: 1, P1: -1 },
  SO1: { S2: 1, O1: -1 },
  '2PO1': { P1: 2, O1: -1 },
  TK1: { T2: 1, K1: -1 },
  RP1: { R2: 1, P1: -1 },
  KP1: { K2: 1, P1: -1 },

  '2SM2': { S2: 2, M2: -1 },
  OO2: { O1: 1, Q1: 1 },
  OP2: { O1: 1, P1: 1 },
  KJ2: { K1: 1, J1: 1 },
  MNS2: { M2: 1, N2: 1, S2: -1 },
  MSN2: { M2: 1, S2: 1, N2: -1 },
  MKS2: { M2: 1, K2: 1, S2: -1 },
  SKM2: { S2: 1, K2: 1, M2: -1 },
  '2NS2': { N2: 2, S2: -1 },
  M2KS2: { M2: 1, K2: 2, S2: -2 },
  '2MS2K2': { M2: 2, S2: 1, K2: -2 },
  '2SNMK2': { S2: 2, N2: 1, M2: -1, K2: -1 },
  '2KMSN2': { K2: 2, M2: 1, S2: -1, N2: -1 },
  MLN2S2: { M2: 3, S2: -2 },
  '2ML2S2': { M2: 2, L2: 1, S2: -2 },
  MKL2S2: { M2: 1, K2: 1, L2: 1, S2: -2 },

  MK3: { M2: 1, K1: 1 },
  '2MK3': { M2: 2, K1: -1 },
  SO3: { S2: 1, O1: 1 },
  SK3: { S2: 1, K1: 1 },
  NO3: { N2: 1, O1: 1 },

  M4: { M2: 2 },
  S4: { S2: 2 },
  N4: { N2: 2 },
  MN4: { M2: 1, N2: 1 },
  MS4: { M2: 1, S2: 1 },
  MK4: { M2: 1, K2: 1 },
  ML4: { M2: 1, L2: 1 },
  SN4: { S2: 1, N2: 1 },
  SL4: { S2: 1, L2: 1 },
  '3MS4': { M2: 3, S2: -1 },
  '2MLS4': { M2: 2, L2: 1, S2: -1 },

  '2MO5': { M2: 2, O1: 1 },
  '2MP5': { M2: 2, P1: 1 },
  '2MK5': { M2: 2, K1: 1 },
  '3MP5': { M2: 3, P1: -1 },
  '3KM5': { K1: 3, M2: 1 },
  MNO5: { M2: 1, N2: 1, O1: 1 },
  MNK5: { M2: 1, N2: 1, K1: 1 },
  MSK5: { M2: 1, S2: 1, K1: 1 },

  M6: { M2: 3 },
  S6: { S2: 3 },
  '2MN6': { M2: 2, N2: 1 },
  '2MS6': { M2: 2, S2: 1 },
  '2MK6': { M2: 2, K2: 1 },
  '2ML6': { M2: 2, L2: 1 },
  '2NM6': { N2: 2, M2: 1 },
  '2SM6': { S2: 2, M2: 1 },
  MSN6: { M2: 1, S2: 1, N2: 1 },
  MSK6: { M2: 1, S2: 1, K2: 1 },
  MSL6: { M2: 1, S2: 1, L2: 1 },
  '2NMLS6': { M2: 3, N2: 1, S2: -1 },
  '2MLNS6': { M2: 4, S2: -1 },
  '3MLS6': { M2: 3, L2: 1, S2: -1 },

  '2MNO7': { M2: 2, N2: 1, O1: 1 },
  '2MSO7': { M2: 2, S2: 1, O1: 1 },
  '2NMK7': { N2: 2, M2: 1, K1: 1 },
  MSKO7: { M2: 1, S2: 1, K2: 1, O1: 1 },

  M8: { M2: 4 },
  '2MN8': { M2: 2, N2: 2 },
  '2MS8': { M2: 2, S2: 2 },
  '3MN8': { M2: 3, N2: 1 },
  '3MS8': { M2: 3, S2: 1 },
  '3MK8': { M2: 3, K2: 1 },
  '3ML8': { M2: 3, L2: 1 },
  '2MSN8': { M2: 2, S2: 1, N2: 1 },
  '2MSK8': { M2: 2, S2: 1, K2: 1 },
  '2MSL8': { M2: 2, S2: 1, L2: 1 },
  '4MLS8': { M2: 4, L2: 1, S2: -1 },

  '4MK9': { M2: 4, K1: 1 },
  '3MNK9': { M2: 3, N2: 1, K1: 1 },
  '3MSK9': { M2: 3, S2: 1, K1: 1 },
  '2M2NK9': { M2: 2, N2: 2, K1: 1 },

  M10: { M2: 5 },
  '4MN10': { M2: 4, N2: 1 },
  '4MS10': { M2: 4, S2: 1 },
  '3MNS10': { M2: 3, N2: 1, S2: 1 },
  '3MSL10': { M2: 3, S2: 1, L2: 1 },
  '3M2S10': { M2: 3, S2: 2 },

  '4MSK11': { M2: 4, S2: 1, K1: 1 },

  '5MS12': { M2: 5, S2: 1 },
  '4MNS12': { M2: 4, N2: 1, S2: 1 },
  '4MSL12': { M2: 4, S2: 1, L2: 1 },
  '4M2S12': { M2: 4, S2: 2 },
};

/**
 * Widened to string keys, because a station's data may bring any name. A Map answers undefined for
 * a name it doesn't hold, where a plain object would also find inherited ones such as
 * `constructor`. The match is exact: `M2` is found, `m2` is not.
 */
export const CONSTITUENTS: ReadonlyMap<string, Constituent> = new Map(Object.entries(SIMPLE));

/**
 * Each compound as a list of pairs: `2MK3` becomes M2 twice and K1 minus once. Its multipliers
 * follow by adding up: T 2·2 - 1 = 3, s 2·(-2) - 0 = -4, h 2·2 - 1 = 3, constant 0 + 90 = 90.
 * Members are always simple constituents, so one step of lookup resolves them. L2 and N2 together
 * make 4, -4, 4, 0, 0, the same as M2 twice, so standing in for them leaves the speed alone; what
 * differs is L2's constant of 180 and the node rule.
 */
export const COMPOUNDS: ReadonlyMap<string, readonly (readonly [name: string, times: number])[]> =
  new Map(Object.entries(COMPOUND).map(([name, members]) => [name, Object.entries(members)]));
