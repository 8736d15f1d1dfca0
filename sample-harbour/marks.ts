import { type Atlas, at, codes, type Properties } from './atlas.ts';
import { scaleLimit, sourceOf } from './depths.ts';
import { shareOut } from './draw.ts';
import type { Point } from './frame.ts';

export const COLOUR = { white: 1, black: 2, red: 3, green: 4, yellow: 6, orange: 11 } as const;

/** Light characters by their chart abbreviation. */
const CHARACTERS = {
  F: 1,
  Fl: 2,
  LFl: 3,
  Q: 4,
  VQ: 5,
  Iso: 7,
  Oc: 8,
  Mo: 12,
  'Q+LFl': 25,
} as const;

export interface Light {
  character: keyof typeof CHARACTERS;
  group?: string;
  seconds?: number;
  colour: keyof typeof COLOUR;
  /** Height above high water, in metres. */
  height?: number;
  /** Nominal range in nautical miles. */
  miles?: number;
  /** Whether the chart also gives each flash and pause. */
  isTimed?: boolean;
  attributes?: Properties;
}

interface FogSignal {
  category: number;
  group?: string;
  seconds?: number;
}

/** An aid to navigation: the structure and what it carries. */
export interface Mark {
  objectClass: string;
  name: string;
  place: Point;
  /** Purpose of the coarsest chart that shows it. */
  purpose: number;
  attributes: Properties;
  topmark?: { shape: number; colours: readonly number[] };
  daymark?: { shape: number; colours: readonly number[]; pattern?: number };
  lights?: readonly Light[];
  fog?: FogSignal;
  /** The Morse letter of its radar transponder. */
  racon?: string;
}

export function chartMark(atlas: Atlas, mark: Mark): void {
  const cells = shareOut(at(mark.place), mark.purpose).map(({ cell }) => cell);
  /** A mark has one name, and its parts too, in all cells that show it. */
  const chart = (objectClass: string, properties: Properties): string => {
    const name = atlas.reserve(cells[0]!);
    for (const cell of cells) {
      const common = { SCAMIN: scaleLimit(cell), ...sourceOf(cell) };
      atlas.chart(cell, objectClass, at(mark.place), { ...properties, ...common }, name);
    }
    return name;
  };
  const { lights = [], topmark, daymark, fog, racon } = mark;
  const parts = lights.map((light) => chart('LIGHTS', lightAttributes(light)));
  if (topmark) {
    parts.push(chart('TOPMAR', { TOPSHP: topmark.shape, COLOUR: codes(...topmark.colours) }));
  }
  if (daymark) {
    const { shape, colours, pattern } = daymark;
    const board = { TOPSHP: shape, COLOUR: codes(...colours) };
    parts.push(chart('DAYMAR', { ...board, COLPAT: pattern ? codes(pattern) : undefined }));
  }
  if (fog) {
    const { category, group, seconds } = fog;
    parts.push(chart('FOGSIG', { CATFOG: category, SIGGRP: group, SIGPER: seconds }));
  }
  if (racon) parts.push(chart('RTPBCN', { CATRTB: 2, SIGGRP: `(${racon})`, RADWAL: '0.03-X' }));
  chart(mark.objectClass, {
    LNAM_REFS: parts.length > 0 ? codes(...parts) : undefined,
    OBJNAM: mark.name,
    VALNMR: mark.lights && Math.max(...mark.lights.map(({ miles }) => miles ?? 0)),
    ...mark.attributes,
  });
}

function lightAttributes(light: Light): Properties {
  return {
    COLOUR: codes(COLOUR[light.colour]),
    LITCHR: CHARACTERS[light.character],
    SIGGRP: light.character === 'F' ? undefined : (light.group ?? '(1)'),
    SIGPER: light.seconds,
    SIGSEQ: light.isTimed ? flashes(light) : undefined,
    HEIGHT: light.height,
    VALNMR: light.miles,
    EXCLIT: 4,
    ...light.attributes,
  };
}

/** The light's sequence as charts write it: seconds of light, and of darkness in brackets. */
function flashes({ character, group = '(1)', seconds = 1 }: Light): string {
  const step = (lit: number, dark: number) => `${twoDigits(lit)}+(${twoDigits(dark)})`;
  if (character === 'Iso') return step(seconds / 2, seconds / 2);
  if (character === 'Oc') return step(seconds - 1, 1);
  if (character === 'Mo') return `${step(0.4, 0.6)}+${step(2, seconds - 3)}`;
  const lit = character === 'LFl' ? 2 : character === 'Fl' ? 0.5 : 0.3;
  const dark = character === 'Fl' ? 1.5 : 0.7;
  const count = Number(/\d+/.exec(group)?.[0] ?? 1);
  const pause = seconds - count * lit - (count - 1) * dark;
  return [...Array<string>(count - 1).fill(step(lit, dark)), step(lit, pause)].join('+');
}

function twoDigits(seconds: number): string {
  return seconds.toFixed(1).padStart(4, '0');
}
