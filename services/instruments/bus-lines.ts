import { toLat, toLon } from '../../sample-harbour/frame.ts';
import type { N2kMessage } from '../../src/instruments/n2k/frame.ts';
import { n2kMessage } from '../../src/instruments/n2k/n2k-message.fixture.ts';
import { bytesToHex, toHex } from '../../src/lib/hex.ts';
import { type Motion, MPS_PER_KNOT } from './tracks.ts';

const RADIANS = Math.PI / 180;

/** The boat's position on an NMEA 2000 bus, in the raw lines of a gateway. */
export function busLines({ at: [x, y], courseTrue, knots }: Motion, at: Date): string[] {
  const sid = at.getUTCSeconds();
  const position = { latitude: toLat(y), longitude: toLon(x) };
  const motion = { sid, cogReference: 0, cog: courseTrue * RADIANS, sog: knots * MPS_PER_KNOT };
  const satellites = { method: 1, numberOfSvs: 10, hdop: 0.9 };
  const frames = [
    frameWords(n2kMessage(60928, { manufacturerCode: 1857 }, { bytes: 8 })),
    frameWords(n2kMessage(129026, motion, { bytes: 8 })),
    frameWords(n2kMessage(129025, position, { bytes: 8 })),
    ...packetWords(n2kMessage(129029, { sid, ...position, ...satellites }, { bytes: 43 }), sid),
  ];
  const time = at.toISOString().slice(11, 23);
  return frames.map((words) => `${time} R ${words}`);
}

export function frameWords({ priority, pgn, destination, source, data }: N2kMessage): string {
  // Only a PGN whose second byte is below 240 names its destination.
  const place = ((pgn >> 8) & 0xff) < 240 ? pgn | destination : pgn;
  const id = toHex(priority * 2 ** 26 + place * 256 + source, 8);
  return [id, ...(bytesToHex(data).match(/../g) ?? [])].join(' ');
}

/** The frames of a longer message. Each is numbered, and the first one tells the length. */
export function packetWords(message: N2kMessage, sequence: number): string[] {
  const { length } = message.data;
  const told = Uint8Array.of(length, ...message.data);
  return Array.from({ length: Math.ceil(told.length / 7) }, (_, number) => {
    const data = new Uint8Array(8).fill(0xff);
    data[0] = ((sequence % 8) << 5) | number;
    data.set(told.subarray(number * 7, number * 7 + 7), 1);
    return frameWords({ ...message, data });
  });
}
