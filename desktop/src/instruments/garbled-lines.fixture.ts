import { SCENARIOS } from '../../../services/instruments/scenarios.ts';
import { messageLine, type N2kMessage } from '../../../src/instruments/n2k/frame.ts';
import { n2kMessage } from '../../../src/instruments/n2k/n2k-message.fixture.ts';
import { checksum } from '../../../src/instruments/nmea/sentences.ts';
import { bytesToHex, toHex } from '../../../src/lib/hex.ts';

/** What arrives over a bad wire, or from somebody who means harm. The same seed gives the same. */
export function* garbledLines(seed: number): Generator<string, never> {
  const random = randomFrom(seed);
  const below = (most: number) => Math.floor(random() * most);
  const pick = <Item>(items: readonly Item[]): Item => items[below(items.length)]!;
  const noise = (length: number) =>
    String.fromCharCode(...Array.from({ length }, () => below(256)));

  const ways: readonly ((line: string) => string)[] = [
    (line) => line,
    () => noise(below(600)),
    (line) => line.slice(below(line.length)),
    (line) => line.slice(0, below(line.length)) + pick(LINES).slice(below(40)),
    (line) => line.replace(pick([...line]), pick([noise(1), pick([...line]), ''])),
  ];
  for (;;) {
    const line = pick(ways)(pick(LINES));
    // With a checksum that is right, the line gets to the decoders behind it.
    yield random() < 0.5 ? line : withChecksum(line);
  }
}

/** A minute of every scenario, and messages in each way that gateways write them. */
const LINES: readonly string[] = [
  ...Object.values(SCENARIOS).flatMap(({ heard }) =>
    Array.from({ length: 60 }, (_, second) => heard(second, new Date(second * 1000))).flat(),
  ),
  ...[
    n2kMessage(60928, { manufacturerCode: 1857 }, { bytes: 8 }),
    n2kMessage(126996, { modelId: 'Plotter' }, { bytes: 134 }),
    n2kMessage(129029, { latitude: 42, longitude: -71, method: 1 }, { bytes: 43 }),
    n2kMessage(129038, { userId: 338_123_456, latitude: 42, longitude: -71 }, { bytes: 28 }),
    n2kMessage(129040, { userId: 338_123_456, latitude: 42, name: 'Petrel' }, { bytes: 54 }),
    n2kMessage(129794, { userId: 338_123_456, name: 'Petrel' }, { bytes: 76 }),
  ].flatMap(asGatewaysWrite),
];

function asGatewaysWrite(message: N2kMessage): string[] {
  const { priority, pgn, destination, source, data } = message;
  const addresses = toHex(source, 2) + toHex(destination, 2) + toHex(priority, 1);
  const frame = toHex(priority * 2 ** 26 + pgn * 256 + source, 8);
  const base64 = Buffer.from(data).toString('base64');
  return [
    messageLine(message)!,
    `${frame}#${bytesToHex(data.subarray(0, 8))}`,
    `12:00:00.000 R ${frame} ${bytesToHex(data.subarray(0, 8)).replace(/..(?!$)/g, '$& ')}`,
    `A120000.000 ${addresses} ${toHex(pgn, 5)} ${bytesToHex(data)}`,
    `!PDGY,${pgn},${priority},${source},${destination},43200.000,${base64}`,
    asPacket(message),
  ];
}

function asPacket({ priority, pgn, destination, source, data }: N2kMessage): string {
  const head = [priority, pgn & 255, (pgn >> 8) & 255, pgn >> 16, destination, source, 0, 0, 0, 0];
  const bytes = [0x93, head.length + 1 + data.length, ...head, data.length, ...data];
  const sum = bytes.reduce((total, byte) => total + byte, 0);
  const escaped = [...bytes, -sum & 255].flatMap((byte) => (byte === 0x10 ? [byte, byte] : byte));
  return String.fromCharCode(0x10, 2, ...escaped, 0x10, 3);
}

function withChecksum(line: string): string {
  const star = line.lastIndexOf('*');
  const body = line.slice(1, star < 0 ? undefined : star);
  return `${line.slice(0, 1)}${body}*${toHex(checksum(body), 2)}`;
}

/** Numbers from 0 up to 1 that come again with the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) | 0;
    return ((state >>> 8) & 0xff_ffff) / 2 ** 24;
  };
}
