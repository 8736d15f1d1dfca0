import { expect, it } from 'vitest';
import { head, motion, vdmSentences } from '../ais/ais-message.fixture.ts';
import { aisDistressOf } from '../ais/distress-beacon.ts';
import { createVdmReader } from '../ais/vdm-reader.ts';
import { messageLine } from '../n2k/frame.ts';
import { n2kMessage } from '../n2k/n2k-message.fixture.ts';
import { aisSpeakerOf } from './ais-speaker.ts';
import { createAisReader } from './n2k-readers.ts';

const [heard = ''] = vdmSentences([...head(18), [0, 8], ...motion(), [0, 44]]);
const own = heard.replace('VDM', 'VDO').replace(/\*.*/, '');
const bus = (aisTransceiverInformation: number, pgn: 129038 | 129039 = 129038) =>
  messageLine(
    n2kMessage(pgn, { userId: 1, aisTransceiverInformation, latitude: 1, longitude: 1 }),
  )!;

it.each([
  ['a ship', heard, 'others'],
  ["the boat's own transponder", own, 'own'],
  ['a position', '$GPRMC,1', null],
  ['a ship, on the bus', bus(1), 'others'],
  ["the boat's own transponder, on the bus", bus(2), 'own'],
  ['what that keeps to itself', bus(4, 129039), 'own'],
  ['a time of day', `@71FB01FF05#${'0'.repeat(60)}`, null],
])('tells who speaks: %s', (_, line, speaker) => {
  const reader = line.startsWith('@') ? createAisReader() : createVdmReader();
  expect(aisSpeakerOf(reader.accept(line))).toBe(speaker);
});

it('knows the test of a beacon on the bus', () => {
  const place = { latitude: 1, longitude: 1 };
  const beacon = n2kMessage(129038, { userId: 972_000_001, navStatus: 15, ...place });
  const outcome = createAisReader().accept(messageLine(beacon)!);
  const report = outcome?.kind === 'report' && outcome.report.kind === 'position' && outcome.report;
  expect(report && aisDistressOf(report)).toEqual({ device: 'mob', mode: 'test' });
});
