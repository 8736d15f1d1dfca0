import { toDegrees, toRadians } from '../../lib/geodesy.ts';
import type { AstronomicalArguments } from './astronomy.ts';
import type { NodeRule } from './constituents.ts';

/** What the moon's orbit makes of a constituent now: its size, and how far it is turned. */
export interface NodeFactor {
  f: number;
  /** Degrees. */
  u: number;
}

/**
 * The node factor of every rule, after Schureman, "Manual of Harmonic Analysis and Prediction of
 * Tides". The divisors are the means of the numerators, so that f swings about 1.
 */
export function nodeFactorsByRule({
  I: obliquity,
  nu,
  xi,
  p,
  nuPrime,
  nuDoublePrime,
}: AstronomicalArguments): Readonly<Record<NodeRule, NodeFactor>> {
  const I = toRadians(obliquity);
  const perigee = p - xi;
  const P = toRadians(perigee);
  const sinI = Math.sin(I);
  const cosI = Math.cos(I);
  const sin2I = Math.sin(2 * I);
  const cosHalf = Math.cos(I / 2);
  const tanHalf2 = Math.tan(I / 2) ** 2;

  const m2 = { f: cosHalf ** 4 / 0.9154, u: 2 * xi - 2 * nu };
  const o1 = { f: (sinI * cosHalf ** 2) / 0.38, u: 2 * xi - nu };
  const l2Size = Math.sqrt(1 - 12 * tanHalf2 * Math.cos(2 * P) + 36 * tanHalf2 ** 2);
  const l2Turn = Math.atan2(Math.sin(2 * P), 1 / (6 * tanHalf2) - Math.cos(2 * P));
  const m1Turn = Math.atan2((5 * cosI - 1) * Math.sin(P), (7 * cosI + 1) * Math.cos(P));
  return {
    unity: { f: 1, u: 0 },
    m2,
    o1,
    k1: {
      f: Math.sqrt(0.8965 * sin2I ** 2 + 0.6001 * sin2I * Math.cos(toRadians(nu)) + 0.1006),
      u: -nuPrime,
    },
    k2: {
      f: Math.sqrt(19.0444 * sinI ** 4 + 2.7702 * sinI ** 2 * Math.cos(toRadians(2 * nu)) + 0.0981),
      u: -2 * nuDoublePrime,
    },
    l2: { f: m2.f * l2Size, u: m2.u - toDegrees(l2Turn) },
    // The manual's turn goes with an argument that lacks the perigee; here the argument has it.
    m1: {
      f: o1.f * Math.sqrt(2.31 + 1.435 * Math.cos(2 * P)),
      u: toDegrees(m1Turn) - perigee - nu,
    },
    j1: { f: sin2I / 0.7214, u: -nu },
    oo1: { f: (sinI * Math.sin(I / 2) ** 2) / 0.0164, u: -2 * xi - nu },
    mm: { f: (2 / 3 - sinI ** 2) / 0.5021, u: 0 },
    mf: { f: sinI ** 2 / 0.1578, u: -2 * xi },
  };
}
