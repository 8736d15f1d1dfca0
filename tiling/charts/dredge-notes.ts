import type { Position } from 'geojson';
import { parseCodeList } from '../../src/portrayal/aids/feature-readers.ts';
import type { ChartFeature } from '../feature-files.ts';
import { groupNear } from './near-groups.ts';
import { middleOf } from './place-of-name.ts';

/** Degrees between strips that are charted side by side. */
const STRIPS_APART = 0.0005;

/** A named part of a channel that is kept at a depth. */
export const isStrip = ({ class: name, properties: { DRVAL1, OBJNAM } }: ChartFeature): boolean =>
  name === 'DRGARE' && typeof DRVAL1 === 'number' && typeof OBJNAM === 'string';

/**
 * The depth that each dredged channel is kept at. Channels are often charted in strips, whose names
 * differ in the last word, and go on in the next cell: the shoalest part speaks for all.
 */
export function dredgeNotes(strips: readonly ChartFeature[]): ChartFeature[] {
  const keyOf = ({ properties: { OBJNAM, _dominated_by_min: covered } }: ChartFeature) =>
    covered ? null : withoutLastWord(String(OBJNAM));
  return groupNear(strips, keyOf, STRIPS_APART).map((channel) => {
    const shoalest = channel.reduce((a, b) => (depthOf(b) < depthOf(a) ? b : a));
    const places = channel.map(middleOf);
    const middle = [0, 1].map(
      (axis) => places.reduce((sum, place) => sum + place[axis]!, 0) / places.length,
    );
    const names = new Set(channel.map(({ properties }) => String(properties.OBJNAM)));
    const [name = ''] = names;
    return {
      class: 'DRGNOTE',
      geometry: { type: 'Point', coordinates: middle },
      properties: {
        _cell_id: shoalest.properties._cell_id,
        name: names.size > 1 ? withoutLastWord(name) : name,
        depth_m: depthOf(shoalest),
        date: monthOf(shoalest.properties.SORDAT),
        ...(channel.some(isUnmaintained) && { unmaintained: true }),
        rotate: courseOf(shoalest),
      },
    };
  });
}

/** By its QUASOU. */
const isUnmaintained = ({ properties }: ChartFeature): boolean =>
  parseCodeList(properties.QUASOU).includes(11);

const depthOf = ({ properties }: ChartFeature): number => Number(properties.DRVAL1);

const withoutLastWord = (name: string): string => name.replace(/\s+\S+$/, '');

const MONTHS = ['JAN', 'FEB', 'MAR', 'APR', 'MAY', 'JUN', 'JUL', 'AUG', 'SEP', 'OCT', 'NOV', 'DEC'];

/** "20220817" is AUG 2022; some dates hold the year alone. */
function monthOf(date: unknown): string {
  const [, year = '', month = ''] = /^(\d{4})(\d\d)?/.exec(String(date)) ?? [];
  return [MONTHS[Number(month) - 1], year].filter(Boolean).join(' ');
}

/** Degrees by which the text is turned to run along the channel, never upside down. */
function courseOf({ geometry }: ChartFeature): number {
  const rings = (
    geometry.type === 'MultiPolygon' ? geometry.coordinates.flat() : geometry.coordinates
  ) as Position[][];
  let longest = 0;
  let turn = 0;
  for (const ring of rings) {
    for (let i = 1; i < ring.length; i++) {
      const [ax = 0, ay = 0] = ring[i - 1]!;
      const [bx = 0, by = 0] = ring[i]!;
      const east = (bx - ax) * Math.cos((ay * Math.PI) / 180);
      const length = Math.hypot(east, by - ay);
      if (length <= longest) continue;
      longest = length;
      turn = (Math.atan2(ay - by, east) * 180) / Math.PI;
    }
  }
  return Math.round(turn > 90 ? turn - 180 : turn <= -90 ? turn + 180 : turn);
}
