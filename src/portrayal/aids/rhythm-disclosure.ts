import { type FeatureAttributes, readNumber, readText } from './feature-readers.ts';
import { colourLightPhases, type LightPhase, type RhythmRefusal } from './signal-sequence.ts';

/** How much of a light's timing the chart tells. */
export type RhythmDisclosure =
  | { kind: 'animated'; phases: LightPhase[]; periodSeconds: number }
  | { kind: 'refused'; reason: Exclude<RhythmRefusal['refusal'], 'absent'> }
  | { kind: 'timingNotCharted' }
  | { kind: 'noRhythmCharted' };

/** Judges the attributes of one light; `colours` go round over its lit phases. */
export function discloseLightRhythm(
  properties: FeatureAttributes,
  colours: readonly (string | null)[] = [],
): RhythmDisclosure {
  const period = readNumber(properties.SIGPER);
  const rhythm = colourLightPhases(properties.SIGSEQ, period, colours);
  if (!('refusal' in rhythm)) {
    return { kind: 'animated', phases: rhythm.phases, periodSeconds: rhythm.periodSeconds };
  }
  if (rhythm.refusal !== 'absent') return { kind: 'refused', reason: rhythm.refusal };
  const group = readText(properties.SIGGRP);
  const hasTiming = (period ?? 0) > 0 || (group !== null && group !== '()');
  return { kind: hasTiming ? 'timingNotCharted' : 'noRhythmCharted' };
}

/** Why no timing is shown, or null when there is nothing to explain. */
export function rhythmDisclosureMessage(disclosure: RhythmDisclosure): string | null {
  switch (disclosure.kind) {
    case 'refused':
      return disclosure.reason === 'sigperMismatch'
        ? 'Flash timing not shown — the charted sequence and period disagree.'
        : "Flash timing not shown — ZAVO's charted sequence could not be read.";
    case 'timingNotCharted':
      return "Flash timing is not charted in ZAVO's data for this light, so the pattern is not shown.";
    default:
      return null;
  }
}
