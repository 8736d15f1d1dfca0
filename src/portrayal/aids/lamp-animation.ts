import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { type Branch, caseExpression, type Output } from '../language/branches.ts';
import { type ChartedRhythm, MAX_RHYTHM_PHASES, withColours } from './signal-sequence.ts';

/** Milliseconds between two updates of the lamps. */
export const LAMP_TICK_MS = 100;

/**
 * A rhythm as flat properties that a map feature can carry: period `rp`, number of phases `rn`, and
 * for each phase from 1 its end `r1` (seconds into the period), light `o1` (0 or 1), colour `c1`.
 */
export function rhythmFeatureProperties(
  rhythm: ChartedRhythm | null,
  colours: readonly string[],
): Record<string, number | string> {
  if (!rhythm || rhythm.phases.length === 0) return { rp: 0, rn: 0 };
  const properties: Record<string, number | string> = {
    rp: rhythm.periodSeconds,
    rn: rhythm.phases.length,
  };
  let end = 0;
  for (const [index, phase] of withColours(rhythm.phases, colours).entries()) {
    end += phase.seconds;
    properties[`r${index + 1}`] = Math.round(end * 1000) / 1000;
    properties[`o${index + 1}`] = phase.isOn ? 1 : 0;
    if (phase.isOn) properties[`c${index + 1}`] = phase.colour ?? '#ffffff';
  }
  return properties;
}

/** The opacity of every lamp at a time; a lamp without a rhythm burns steadily. */
export function rhythmOpacityExpression(
  timeSeconds: number,
  baseOpacity: number,
): ExpressionSpecification {
  const light = (phase: number): Output => ['*', baseOpacity, number(`o${phase}`, 1)];
  return atPhase(timeSeconds, light, baseOpacity, 0);
}

/** The colour of every lamp at a time. */
export function rhythmColourExpression(
  timeSeconds: number,
  fallback: string | ExpressionSpecification,
): ExpressionSpecification {
  const colour = (phase: number): Output => ['coalesce', ['get', `c${phase}`], fallback];
  return atPhase(timeSeconds, colour, fallback, fallback);
}

/** Steps through all phases that a rhythm can have, so that one expression serves every lamp. */
function atPhase(
  timeSeconds: number,
  outputOf: (phase: number) => Output,
  steady: Output,
  afterLast: Output,
): ExpressionSpecification {
  const phases = Array.from({ length: MAX_RHYTHM_PHASES }, (_, index): Branch => {
    const phase = index + 1;
    return [['<', ['var', 'ph'], number(`r${phase}`, 1e9)], outputOf(phase)];
  });
  const hasNoRhythm: ExpressionSpecification = ['<=', number('rn', 0), 0];
  return [
    'let',
    'ph',
    ['%', timeSeconds, ['max', number('rp', 0), 0.001]],
    caseExpression([[hasNoRhythm, steady], ...phases], afterLast),
  ];
}

function number(key: string, missing: number): ExpressionSpecification {
  return ['number', ['get', key], missing];
}
