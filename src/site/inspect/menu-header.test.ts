/*
 * Checks which section heads the menu of a point and how it reads as text, and then the arithmetic
 * of the rhythm bar. The small makers at the top fill in a whole section, light or rhythm, so that
 * each test names only what matters to it.
 */
import { describe, expect, it } from 'vitest';
import type { LightPhase } from '../../portrayal/aids/signal-sequence.ts';
import { EMPTY_REPORT } from './inspect-report.ts';
import type { InspectSection } from './inspect-sections.ts';
import { menuHeaderText, pickMenuHeaderSection } from './menu-header.ts';
import {
  phaseAt,
  playheadKeyframes,
  rhythmCaption,
  rhythmSegmentWidths,
} from './rhythm/rhythm-bar.ts';

const section = (changes: Partial<InspectSection>): InspectSection => ({
  kind: 'navaid',
  objectClass: 'BOYLAT',
  type: 'Lateral Buoy',
  title: null,
  rows: [],
  distanceMetres: 50,
  lacksNote: false,
  ...changes,
});
/**
 * A positive number is a lit phase and a negative one a dark phase of that length.
 */
const phases = (...seconds: number[]): LightPhase[] =>
  seconds.map((length) => ({ seconds: Math.abs(length), isOn: length > 0, colour: null }));
/**
 * Without arguments the rhythm is not charted; otherwise the period is 3 s, so the lengths passed
 * should add up to that.
 */
const light = (...seconds: number[]) => ({
  notation: 'Fl W 3s 12m',
  notationInFeet: 'Fl W 3s 39ft',
  colours: 'W',
  rhythm:
    seconds.length > 0
      ? { kind: 'animated' as const, phases: phases(...seconds), periodSeconds: 3 }
      : { kind: 'timingNotCharted' as const },
});

const heading = (...sections: InspectSection[]) =>
  pickMenuHeaderSection({ ...EMPTY_REPORT, sections });

// The bridge is nearer, 5 m against 50 m, so the kind must outweigh the distance.
it('heads the menu with the aid rather than with the bridge beside it, and never with an area', () => {
  const bridge = section({ kind: 'bridge', distanceMetres: 5 });
  const buoy = section({});
  expect(heading(bridge, buoy)).toBe(buoy);
  expect(heading(section({ kind: 'area', distanceMetres: 0 }))).toBeNull();
});

// The dark part is nearer and would win by distance; the shared title leads on to the part that
// flashes. In the text, 0.25 s and 0.75 s are rounded to 0.3 and 0.8.
it('shows of a light in parts the one whose rhythm is known, and tells it in words', () => {
  const dark = section({ title: 'Race', type: 'Light', distanceMetres: 1, light: light() });
  const shown = section({ title: 'Race', type: 'Light', light: light(0.25, -0.75, 2) });
  expect(heading(dark, shown)).toBe(shown);
  expect(menuHeaderText({ ...shown, soundSignal: { code: null } }, 'imperial')).toBe(
    'Race, Light, Fl W 3s 39ft, 0.3 s on · 0.8 s off · 2 s on · period 3 s, sound signal charted',
  );
});

describe('the bar of a rhythm', () => {
  it('shows also the shortest flash, and its playhead meets every edge in time', () => {
    expect(rhythmSegmentWidths(phases(1, -1))).toEqual([0.5, 0.5]);
    // The flash lasts a hundredth of the period but is drawn wider, at 0.012, and the dark phase
    // gives up the difference. The playhead must therefore reach 0.012 at time 0.01.
    const [flash, night] = rhythmSegmentWidths(phases(0.1, -9.9));
    expect([flash, night?.toFixed(3)]).toEqual([0.012, '0.988']);
    expect(playheadKeyframes(phases(0.1, -9.9))).toEqual([
      { time: 0, x: 0 },
      { time: 0.01, x: 0.012 },
      { time: 1, x: 1 },
    ]);
    expect([rhythmSegmentWidths([]), playheadKeyframes([]), rhythmCaption([])]).toEqual([
      [],
      [],
      '',
    ]);
  });

  it('knows the phase at any time', () => {
    const rhythm = phases(1, -2, 3);
    // The rhythm lasts 6 s. An edge belongs to the phase that begins there, so 1 is in the second
    // phase and 6 is back in the first; 13.5 is 1.5 s into the third round.
    const at = [0.9, 1, 5.9, 6, 13.5].map((time) => phaseAt(rhythm, time)?.seconds);
    expect(at).toEqual([1, 2, 3, 1, 2]);
  });
});
