import { ahead, type Point, toLat, toLon } from '../../../../sample-harbour/frame.ts';
import { frameWords, packetWords } from '../../../../services/instruments/bus-lines.ts';
import { placeFields, sentence } from '../../../../services/instruments/sentences.ts';
import { type Motion, MPS_PER_KNOT } from '../../../../services/instruments/tracks.ts';
import { n2kMessage } from '../../../../src/instruments/n2k/n2k-message.fixture.ts';
import { receiverOfTalker } from '../../../../src/instruments/nmea/talkers.ts';
import type { Dice } from '../../../../src/lib/dice.fixture.ts';
import { toRadians } from '../../../../src/lib/geodesy.ts';
import { isDark, STEP_SECONDS, VOYAGE_SECONDS, type World } from './world.fixture.ts';

/** "none": no aerial, or no satellites. "poor": satellites that say next to nothing. "mute": no power. */
export type Health = 'fix' | 'poor' | 'none' | 'mute';

/** A position receiver: what it knows, and what it says of it. */
export interface Receiver {
  health(second: number): Health;
  /** It tells how the boat moves, not only where she is. */
  tellsMotion: boolean;
  /** What it sends in the step that begins now. */
  says(second: number, own: Motion, utc: Date): string[];
}

/** With an aerial it may still lose its satellites or its power for a while. */
export function lifeOf(dice: Dice): Receiver['health'] {
  if (dice.hits(0.2)) return () => 'none';
  if (dice.hits(0.1)) return () => 'poor';
  const troubles = Array.from({ length: dice.whole(0, 2) }, () => {
    const from = dice.between(0, VOYAGE_SECONDS);
    const kind = dice.pick(['poor', 'none', 'mute'] as const);
    return { from, until: from + dice.between(2, 80), kind };
  });
  return (second) =>
    troubles.find(({ from, until }) => from <= second && second < until)?.kind ?? 'fix';
}

/** The same receiver, as long as there is power. */
export const onBattery = (world: World, receiver: Receiver): Receiver => ({
  ...receiver,
  health: (second) => (isDark(world, second) ? 'mute' : receiver.health(second)),
  says(second, own, utc) {
    const said = receiver.says(second, own, utc);
    return isDark(world, second) ? [] : said;
  },
});

/** Where it is: a few metres off. Without a fix, some go on to name the last place that they knew. */
export function seenBy(dice: Dice): (own: Motion, health: Health) => Motion | null {
  const [towards, metres] = [dice.between(0, 360), dice.between(0, 4)];
  const remembers = dice.hits(0.4);
  let last: Motion | null = null;
  return (own, health) => {
    if (health !== 'none') last = { ...own, at: ahead(own.at, towards, metres) };
    return health !== 'none' || remembers ? last : null;
  };
}

const clock = (utc: Date): string => `${utc.toISOString().slice(11, 22).replaceAll(':', '')}`;
const date = (utc: Date): string => utc.toISOString().slice(2, 10).split('-').reverse().join('');

type Form = (talker: string, seen: Motion | null, health: Health, utc: Date) => string;
const placeOf = (seen: Motion | null): string => (seen ? placeFields(seen) : ',,,');

/** What receivers send, in the ways that they fill it in with and without a fix. */
const FORMS = {
  RMC(talker, seen, health, utc) {
    const head = `${talker}RMC,${clock(utc)}`;
    if (!seen || health === 'none') return `${head},V,${placeOf(seen)},,,${date(utc)},,,N`;
    const way = `${seen.knots.toFixed(2)},${seen.courseTrue.toFixed(1)}`;
    return `${head},A,${placeOf(seen)},${way},${date(utc)},,,A`;
  },
  GGA(talker, seen, health, utc) {
    const satellites = { fix: '1,10,0.9', poor: '1,04,25.0', none: '0,00,99.99', mute: '' }[health];
    return `${talker}GGA,${clock(utc)},${placeOf(seen)},${satellites},12.0,M,-33.0,M,,`;
  },
  VTG(talker, seen, health) {
    if (!seen || health === 'none') return `${talker}VTG,,T,,M,,N,,K,N`;
    const { courseTrue, knots } = seen;
    return `${talker}VTG,${courseTrue.toFixed(1)},T,,M,${knots.toFixed(2)},N,${(knots * 1.852).toFixed(2)},K,A`;
  },
  GLL: (talker, seen, health, utc) =>
    `${talker}GLL,${placeOf(seen)},${clock(utc)},${health === 'none' ? 'V,N' : 'A,A'}`,
  GST: (talker, _seen, health, utc) => {
    const metres = health === 'poor' ? '80.0' : '2.0';
    const errors = health === 'none' ? ',,,,,,' : `9,${metres},${metres},0,${metres},${metres},5`;
    return `${talker}GST,${clock(utc)},${errors}`;
  },
  GSA: (talker, _seen, health) =>
    `${talker}GSA,A,${health === 'none' ? 1 : 3},04,05,,09,12,,,24,,,,,${health === 'fix' ? '2.5,0.9,2.1' : '99.9,25.0,99.9'}`,
} satisfies Record<string, Form>;
type Formatter = keyof typeof FORMS;

const SETS: readonly (readonly Formatter[])[] = [
  ['RMC', 'GGA'],
  ['RMC'],
  ['GGA', 'VTG'],
  ['RMC', 'GGA', 'VTG', 'GSA'],
  ['GGA', 'GLL', 'GSA', 'RMC', 'VTG'],
  ['GGA'],
  ['GST', 'RMC', 'GGA'],
];

interface SentenceReceiver extends Receiver {
  talker: string;
  sends: readonly Formatter[];
}

/**
 * One sends GGA, the other none: nobody can tell them from a single receiver, whose GGA says of its RMC
 * that there is no fix, or how poor it is.
 */
const seemOne = (one: Pick<SentenceReceiver, 'talker' | 'sends'>, other: typeof one): boolean =>
  receiverOfTalker(one.talker) === receiverOfTalker(other.talker) &&
  one.sends.includes('GGA') !== other.sends.includes('GGA');

/** A receiver that speaks NMEA 0183: any set of sentences in any order, sent in one go or in two. */
function sentenceReceiver(dice: Dice, beside: readonly SentenceReceiver[]): SentenceReceiver {
  const health = lifeOf(dice);
  const talker = dice.pick(['GP', 'GP', 'GN', 'GL', 'II', 'AI']);
  const sets = SETS.filter((sends) => !beside.some((other) => seemOne({ talker, sends }, other)));
  const order = dice.shuffled(dice.pick(sets));
  const see = seenBy(dice);
  const every = dice.pick([1, 1, 1, 0.5]);
  const phase = dice.whole(0, 3) * STEP_SECONDS;
  const firstPart = dice.hits(0.5) ? order.length : dice.whole(1, order.length);
  let rest: { since: number; sentences: string[] } = { since: 0, sentences: [] };
  return {
    talker,
    sends: order,
    health,
    tellsMotion: order.includes('RMC') || order.includes('VTG'),
    says(second, own, utc) {
      const state = health(second);
      const late = second - rest.since <= STEP_SECONDS ? rest.sentences : [];
      if (state === 'mute') return [];
      if ((second + phase) % every !== 0) return late;
      const sent = order.map((name) => sentence(FORMS[name](talker, see(own, state), state, utc)));
      rest = { since: second, sentences: sent.slice(firstPart) };
      return [...late, ...sent.slice(0, firstPart)];
    },
  };
}

/** Several on one line, behind a multiplexer. */
export function sentenceReceivers(dice: Dice, count: number): Receiver[] {
  const receivers: SentenceReceiver[] = [];
  while (receivers.length < count) receivers.push(sentenceReceiver(dice, receivers));
  return receivers;
}

/** What a place and a way are called on an NMEA 2000 bus. */
export const placeOnBus = ([x, y]: Point) => ({ latitude: toLat(y), longitude: toLon(x) });
export const wayOnBus = ({ courseTrue, knots }: Motion) => ({
  cog: toRadians(courseTrue),
  sog: knots * MPS_PER_KNOT,
});

/** A receiver on an NMEA 2000 bus: rapid messages, and once a second the whole fix. */
export function busReceiver(dice: Dice, source: number): Receiver {
  const health = lifeOf(dice);
  const see = seenBy(dice);
  const tellsMotion = dice.hits(0.8);
  const phase = dice.whole(0, 3) * STEP_SECONDS;
  const isMotionFirst = dice.hits(0.5);
  return {
    health,
    tellsMotion,
    says(second, own, utc) {
      const state = health(second);
      if (state === 'mute') return [];
      const sid = Math.floor(second) % 250;
      const seen = see(own, state);
      const hasFix = state !== 'none';
      const place = seen ? placeOnBus(seen.at) : {};
      const way = seen && hasFix ? wayOnBus(seen) : {};
      const short = { source, bytes: 8 };
      const rapid = [frameWords(n2kMessage(129025, place, short))];
      if (tellsMotion) {
        const told = frameWords(n2kMessage(129026, { sid, cogReference: 0, ...way }, short));
        if (isMotionFirst) rapid.unshift(told);
        else rapid.push(told);
      }
      if ((second + phase) % 1 !== 0) return rapid;
      const satellites = hasFix
        ? { method: 1, numberOfSvs: state === 'poor' ? 4 : 10, hdop: state === 'poor' ? 25 : 0.9 }
        : { method: 0, numberOfSvs: 0 };
      const whole = n2kMessage(129029, { sid, ...place, ...satellites }, { source, bytes: 43 });
      return [...rapid, ...packetWords(whole, utc.getUTCSeconds())];
    },
  };
}
