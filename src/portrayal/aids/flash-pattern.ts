import type { NavAidDescription } from './aid-description.ts';
import { MAX_RHYTHM_PHASES, parseSignalSequence, withColours } from './signal-sequence.ts';

export interface FlashPhase {
  on: boolean;
  /** Milliseconds. */
  duration: number;
  /** Only while the light is on. */
  color?: string;
}

/** A light's rhythm for a preview: as charted, or made up from its character and labelled so. */
export interface FlashPattern {
  phases: FlashPhase[];
  /** Milliseconds. */
  totalCycle: number;
  notation: string;
  timing: 'charted' | 'invented';
}

type FlashingAid = Pick<
  NavAidDescription,
  'lightCharacter' | 'sigseq' | 'period' | 'group' | 'colourHexList' | 'lightColourHex' | 'notation'
>;

const DEFAULT_PERIOD_MS = 6000;

/** Null for an aid whose light has no charted character. */
export function buildFlashPattern(aid: FlashingAid): FlashPattern | null {
  if (!aid.lightCharacter) return null;
  const { notation } = aid;
  const colours = aid.colourHexList.length > 0 ? aid.colourHexList : [aid.lightColourHex];
  const charted = parseSignalSequence(aid.sigseq, aid.period);
  if (!('refusal' in charted)) {
    const phases = withColours(charted.phases, colours).map(({ isOn, seconds, colour }) =>
      isOn ? lit(seconds * 1000, colour ?? aid.lightColourHex) : dark(seconds * 1000),
    );
    return { phases, totalCycle: charted.periodSeconds * 1000, notation, timing: 'charted' };
  }
  const phases = inventPhases(aid.lightCharacter, aid, colours);
  return { phases, totalCycle: durationOf(phases), notation, timing: 'invented' };
}

function inventPhases(
  character: string,
  aid: FlashingAid,
  colours: readonly string[],
): FlashPhase[] {
  const period = aid.period !== null && aid.period > 0 ? aid.period * 1000 : DEFAULT_PERIOD_MS;
  const group = readableGroup(aid.group);
  const flashes = sum(group);
  const colour = aid.lightColourHex;
  const on = (duration: number) => lit(duration, colour);
  const groupFlash = (colourOf: (member: number) => string) => {
    const burst = groupPhases(group, (member) => lit(400, colourOf(member)), dark(300), dark(800));
    return [...burst, dark(Math.max(period - durationOf(burst), 500))];
  };
  const quick = (duration: number) => {
    const burst = groupPhases([flashes], () => on(duration), dark(duration), dark(duration));
    return [...burst, dark(Math.max(period - 2 * duration * flashes, 500))];
  };
  switch (character) {
    case 'F':
      return [on(period)];
    case 'Fl':
      return groupFlash(() => colour);
    case 'LFl':
      return [on(2000), dark(Math.max(period - 2000, 1000))];
    case 'Oc': {
      const eclipses = groupPhases(group, () => dark(400), on(300), on(800));
      return [on(Math.max(period - durationOf(eclipses), 500)), ...eclipses];
    }
    case 'Iso':
      return [on(period / 2), dark(period / 2)];
    case 'Q':
      return flashes > 1 ? quick(250) : [on(500), dark(500)];
    case 'VQ':
      return flashes > 1 ? quick(150) : [on(150), dark(150)];
    case 'UQ':
      return [on(80), dark(80)];
    case 'Mo': {
      const letter = [on(300), dark(300), on(900), dark(300), on(300)];
      return [...letter, dark(Math.max(period - 2400, 1000))];
    }
    case 'Al':
    case 'Al.Fl':
    case 'Al.LFl':
    case 'Al.Oc':
    case 'Al.Gr':
    case 'F.Al.Fl': {
      const colourAt = (index: number) => colours[index % colours.length] ?? colour;
      const isFlashing = character.includes('Fl') || character === 'Al.Gr';
      if (isFlashing && flashes > 1) return groupFlash(colourAt);
      return alternatingPhases(
        period,
        Math.max(colours.length, 2),
        colourAt,
        character === 'Al.Oc',
      );
    }
    default:
      return [on(500), dark(Math.max(period - 500, 500))];
  }
}

function alternatingPhases(
  period: number,
  count: number,
  colourAt: (index: number) => string,
  isOcculting: boolean,
): FlashPhase[] {
  return Array.from({ length: count }, (_, index) => {
    if (!isOcculting) return [lit(period / count, colourAt(index))];
    const duration = Math.max((period - 400 * count) / count, 300);
    return [lit(duration, colourAt(index)), dark(400)];
  }).flat();
}

/** For (2+1): beat, gap, beat, pause, beat. */
function groupPhases(
  group: readonly number[],
  beatOf: (member: number) => FlashPhase,
  gap: FlashPhase,
  pause: FlashPhase,
): FlashPhase[] {
  return group.flatMap((count, member) => {
    const beats = Array.from({ length: count }, (_, beat) =>
      beat === 0 ? [beatOf(member)] : [gap, beatOf(member)],
    ).flat();
    return member === 0 ? beats : [pause, ...beats];
  });
}

/** A group of more flashes than a rhythm can have is a slip in the chart: it counts as one flash. */
function readableGroup(group: readonly number[] | null): readonly number[] {
  return group && sum(group) <= MAX_RHYTHM_PHASES ? group : [1];
}

function lit(duration: number, color: string): FlashPhase {
  return { on: true, duration, color };
}

function dark(duration: number): FlashPhase {
  return { on: false, duration };
}

function durationOf(phases: readonly FlashPhase[]): number {
  return sum(phases.map(({ duration }) => duration));
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
