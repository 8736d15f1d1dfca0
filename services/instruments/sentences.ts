/*
 * Turns a boat's motion, a depth or a heading into instrument sentences. Position fields are
 * formatted first, and each finished body then passes through the one function that adds the start
 * sign and checksum. The strings carry no line ending.
 */
import { toLat, toLon } from '../../sample-harbour/frame.ts';
import type { Motion } from './tracks.ts';

/** NMEA 0183 sentences, as a position receiver and its neighbours send them. */

/** The sentence with its checksum. `start` is "$", or "!" for AIS. */
export function sentence(body: string, start = '$'): string {
  // XOR of the body's characters alone, without `start` and "*". Padding keeps two digits, so a
  // sum of 10 ends the sentence with "*0A".
  let sum = 0;
  for (const character of body) sum ^= character.charCodeAt(0);
  return `${start}${body}*${sum.toString(16).toUpperCase().padStart(2, '0')}`;
}

/** "A" is an ordinary fix, "S" a simulated one. */
export type FixMode = 'A' | 'S';

export function positionSentences(motion: Motion, at: Date, mode: FixMode = 'A'): string[] {
  const { courseTrue, knots } = motion;
  const time = `${at.toISOString().slice(11, 19).replaceAll(':', '')}.00`;
  // Day, month and year in UTC, two digits each: 2031-04-09 gives "090431".
  const date = at.toISOString().slice(2, 10).split('-').reverse().join('');
  const place = placeFields(motion);
  const quality = mode === 'A' ? 1 : 8;
  return [
    sentence(
      `GPRMC,${time},A,${place},${knots.toFixed(2)},${courseTrue.toFixed(1)},${date},,,${mode}`,
    ),
    sentence(`GPGGA,${time},${place},${quality},10,0.9,12.0,M,-33.0,M,,`),
  ];
}

export const depthSentence = (metres: number): string => sentence(`SDDPT,${metres.toFixed(1)},0.4`);
export const headingSentence = (degreesTrue: number): string =>
  sentence(`HEHDT,${degreesTrue.toFixed(1)},T`);

export function placeFields({ at: [x, y] }: Motion): string {
  const latitude = toLat(y);
  const longitude = toLon(x);
  return [
    degreesAndMinutes(latitude, 2),
    latitude < 0 ? 'S' : 'N',
    degreesAndMinutes(longitude, 3),
    longitude < 0 ? 'W' : 'E',
  ].join(',');
}

/** 42.36 is "4221.60000". */
function degreesAndMinutes(degrees: number, digits: number): string {
  // Rounded before the split into degrees and minutes. Rounded last, 41.99999999 would become 41
  // degrees and 60.00000 minutes; this way it gives "4200.00000".
  const hundredThousandths = Math.round(Math.abs(degrees) * 60 * 1e5);
  const whole = Math.floor(hundredThousandths / 60e5);
  const minutes = (hundredThousandths - whole * 60e5) / 1e5;
  return String(whole).padStart(digits, '0') + minutes.toFixed(5).padStart(8, '0');
}
