import { toRadians } from '../../lib/geodesy.ts';
import { astronomicalArguments } from './astronomy.ts';
import { COMPOUNDS, CONSTITUENTS } from './constituents.ts';
import { nodeFactorsByRule } from './node-factors.ts';

/** What one constituent does at a station. */
export interface HarmonicConstant {
  name: string;
  amplitudeM: number;
  /** Greenwich phase lag, referred to UTC. */
  phaseUtcDeg: number;
  speedDph: number;
}

/** Metres above the datum from which the mean level is given. Instants are milliseconds of UTC. */
export function tideHeightAt(
  instant: number,
  constituents: readonly HarmonicConstant[],
  meanLevelMeters: number,
): number {
  const stateOf = constituentsAt(instant);
  let height = meanLevelMeters;
  for (const { name, amplitudeM, phaseUtcDeg } of constituents) {
    const state = stateOf(name);
    if (state) height += state.f * amplitudeM * Math.cos(toRadians(state.degrees - phaseUtcDeg));
  }
  return height;
}

/** Metres per hour; positive while the water rises. */
export function tideRateAt(instant: number, constituents: readonly HarmonicConstant[]): number {
  const stateOf = constituentsAt(instant);
  let rate = 0;
  for (const { name, amplitudeM, phaseUtcDeg, speedDph } of constituents) {
    const state = stateOf(name);
    if (!state) continue;
    const swing = state.f * amplitudeM * toRadians(speedDph);
    rate -= swing * Math.sin(toRadians(state.degrees - phaseUtcDeg));
  }
  return rate;
}

export const isKnownConstituent = (name: string): boolean =>
  CONSTITUENTS.has(name) || COMPOUNDS.has(name);

interface ConstituentState {
  /** The node factor: its present strength as a share of the mean. */
  f: number;
  degrees: number;
}

/** Where each constituent is in its turn at the instant; null for one that isn't known. */
function constituentsAt(instant: number): (name: string) => ConstituentState | null {
  const astronomy = astronomicalArguments(instant);
  const factors = nodeFactorsByRule(astronomy);
  const { T, s, h, p, p1 } = astronomy;

  return function stateOf(name) {
    const simple = CONSTITUENTS.get(name);
    if (simple) {
      const [ofT, ofS, ofH, ofP, ofP1, constant, rule] = simple;
      const argument = ofT * T + ofS * s + ofH * h + ofP * p + ofP1 * p1 + constant;
      return { f: factors[rule].f, degrees: argument + factors[rule].u };
    }
    const members = COMPOUNDS.get(name);
    if (!members) return null;
    const compound = { f: 1, degrees: 0 };
    for (const [member, times] of members) {
      const state = stateOf(member);
      if (!state) return null;
      compound.f *= state.f ** Math.abs(times);
      compound.degrees += times * state.degrees;
    }
    return compound;
  };
}
