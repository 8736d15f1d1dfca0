import type { LampClass } from '../../../portrayal/aids/light-colours.ts';
import type { LightPhase } from '../../../portrayal/aids/signal-sequence.ts';

/** What a segment gets of the bar at least, or a short flash in a long night would not be seen. */
const LEAST_SHARE = 0.012;

export const LAMP_VARIABLES: Readonly<Record<LampClass, string>> = {
  lampWhite: '--mirl-lamp-white',
  lampRed: '--mirl-lamp-red',
  lampGreen: '--mirl-lamp-green',
  lampYellow: '--mirl-lamp-yellow',
};

/** The theme's colour of a lamp; a colour that isn't known is only told from the dark. */
export function lampColour(lamp: string | null): string {
  const variable = Object.entries(LAMP_VARIABLES).find(([name]) => name === lamp)?.[1];
  return `var(${variable ?? '--mirl-flash-bar-on'})`;
}

/** "0.5 s on · 1.5 s off · period 2 s" */
export function rhythmCaption(phases: readonly LightPhase[]): string {
  if (phases.length === 0) return '';
  const parts = phases.map(
    ({ seconds, isOn }) => `${formatRhythmSeconds(seconds)} ${isOn ? 'on' : 'off'}`,
  );
  return [...parts, `period ${formatRhythmSeconds(periodOf(phases))}`].join(' · ');
}

const formatRhythmSeconds = (seconds: number): string => `${Number(seconds.toFixed(1))} s`;

export const periodOf = (phases: readonly LightPhase[]): number =>
  phases.reduce((sum, { seconds }) => sum + seconds, 0);

/** The parts of the bar that the phases take; the long ones give way to the shortest. */
export function rhythmSegmentWidths(phases: readonly LightPhase[]): number[] {
  const period = periodOf(phases);
  if (!(period > 0)) return [];
  const shares = phases.map(({ seconds }) => seconds / period);
  const least = Math.min(LEAST_SHARE, 1 / phases.length);
  const missing = shares.reduce((sum, share) => sum + Math.max(0, least - share), 0);
  const spare = shares.reduce((sum, share) => sum + Math.max(0, share - least), 0);
  if (missing === 0 || spare <= missing) return shares;
  return shares.map((share) =>
    share < least ? least : share - ((share - least) / spare) * missing,
  );
}

/** When the playhead is where, as parts of the period and of the bar: it meets each segment's edge in time. */
export function playheadKeyframes(phases: readonly LightPhase[]): { time: number; x: number }[] {
  const period = periodOf(phases);
  const shares = rhythmSegmentWidths(phases);
  let [seconds, x] = [0, 0];
  const edges = shares.map((share, index) => {
    seconds += phases[index]!.seconds;
    x += share;
    return { time: Math.min(1, seconds / period), x: Math.min(1, x) };
  });
  return edges.length > 0 ? [{ time: 0, x: 0 }, ...edges.slice(0, -1), { time: 1, x: 1 }] : [];
}

/** The phase that a light is in after so many seconds. */
export function phaseAt(phases: readonly LightPhase[], seconds: number): LightPhase | undefined {
  let left = seconds % periodOf(phases);
  return (
    phases.find((phase) => {
      left -= phase.seconds;
      return left < 0;
    }) ?? phases.at(-1)
  );
}
