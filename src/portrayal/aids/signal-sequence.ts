import { readText } from './feature-readers.ts';

export const MAX_RHYTHM_PHASES = 24;
/** How far the sum of the phases may lie from the charted period. */
export const SIGPER_TOLERANCE_S = 0.06;

export interface RhythmPhase {
  seconds: number;
  /** Light, as against an eclipse. */
  isOn: boolean;
}

export interface LightPhase extends RhythmPhase {
  /** The colour in which a phase is lit; null for an eclipse and for a colour not known. */
  colour: string | null;
}

export interface ChartedRhythm<Phase extends RhythmPhase = RhythmPhase> {
  phases: Phase[];
  periodSeconds: number;
  checkedAgainstSigper: boolean;
}

export interface RhythmRefusal {
  refusal: 'absent' | 'malformed' | 'nonPositiveDuration' | 'sigperMismatch';
}

export type LightRhythm = ChartedRhythm | RhythmRefusal;

/**
 * Reads a charted signal sequence: seconds joined by "+", eclipses in parentheses, such as
 * 0.5+(1.5)+0.5+(7.5). A period that disagrees with it means that one of the two is wrong.
 */
export function parseSignalSequence(sigseq: unknown, sigper: number | null): LightRhythm {
  const pieces = readText(sigseq)?.split('+');
  if (!pieces) return { refusal: 'absent' };
  if (pieces.length > MAX_RHYTHM_PHASES) return { refusal: 'malformed' };
  const phases: RhythmPhase[] = [];
  for (const piece of pieces) {
    const phase = parsePhase(piece.trim());
    if (!phase) return { refusal: 'malformed' };
    if (phase.seconds <= 0) return { refusal: 'nonPositiveDuration' };
    phases.push(phase);
  }
  const sum = phases.reduce((total, { seconds }) => total + seconds, 0);
  if (sigper === null || !(sigper > 0)) {
    return { phases, periodSeconds: sum, checkedAgainstSigper: false };
  }
  const roundingError = 1e-9;
  if (Math.abs(sum - sigper) > SIGPER_TOLERANCE_S + roundingError) {
    return { refusal: 'sigperMismatch' };
  }
  return { phases, periodSeconds: sigper, checkedAgainstSigper: true };
}

/** Gives the lit phases the colours in turn, beginning again after the last one. */
export function colourLightPhases(
  sigseq: unknown,
  sigper: number | null,
  colours: readonly (string | null)[] = [],
): ChartedRhythm<LightPhase> | RhythmRefusal {
  const rhythm = parseSignalSequence(sigseq, sigper);
  if ('refusal' in rhythm) return rhythm;
  return { ...rhythm, phases: withColours(rhythm.phases, colours) };
}

/** The phases with `colours` going round over the lit ones. */
export function withColours(
  phases: readonly RhythmPhase[],
  colours: readonly (string | null)[],
): LightPhase[] {
  let lit = 0;
  return phases.map((phase) => ({
    ...phase,
    colour: phase.isOn ? (colours[lit++ % colours.length] ?? null) : null,
  }));
}

function parsePhase(piece: string): RhythmPhase | null {
  const eclipse = /^\((.*)\)$/.exec(piece)?.[1];
  const duration = eclipse?.trim() ?? piece;
  if (!/^\d+(\.\d+)?$/.test(duration)) return null;
  return { seconds: Number(duration), isOn: eclipse === undefined };
}
