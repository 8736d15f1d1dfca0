import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  classAPosition,
  classAStatic,
  classBPosition,
  type Station,
} from '../../../services/instruments/ais-sentences.ts';
import { positionSentences } from '../../../services/instruments/sentences.ts';
import { type Motion, moored, type Track, through } from '../../../services/instruments/tracks.ts';
import type { NmeaEvent } from '../../desktop-bridge/desktop-bridge.ts';
import { head, motion, vdmSentences } from '../../instruments/ais/ais-message.fixture.ts';
import { createAisReader } from '../../instruments/feeds/n2k-readers.ts';
import { messageLine } from '../../instruments/n2k/frame.ts';
import { n2kMessage } from '../../instruments/n2k/n2k-message.fixture.ts';
import { NMEA_FIX_QUALITY_TUNING, NMEA_TICK_MS } from '../../instruments/nmea/nmea-tuning.ts';
import { PositionReader } from '../position/position-reader.ts';
import { DesktopFeedSource } from '../position/sources/desktop-feed-source.ts';
import { steadySource } from '../position/sources/source-in-force.ts';
import { networkFeedVoice } from '../position/words/feed-voices.ts';
import { AisLookout } from './ais-lookout.ts';
import { alertText } from './ais-words.ts';
import { isWatchNeeded } from './needed-watch.ts';
import { ownFixForAis } from './own-fix.ts';

/** What a skipper hears and reads while a boat's GPS and AIS talk over one line. */

const FERRY: Station = { mmsi: 367_001_240, name: 'HALYARD FERRY', shipType: 60 };
/** Passes sixty metres ahead of a boat that lies at 0, 0, three minutes after the scene has begun. */
const ferry = through([60, 0], 180, 0, 18);

/** A receiver in harbour sees every boat creep about, each its own way. */
const creeping =
  (x: number, y: number, mostKnots: number): Track =>
  (second) => {
    const phase = second * 0.7 + x + y;
    return {
      at: [x + 3 * Math.sin(phase / 9), y + 3 * Math.cos(phase / 7)],
      courseTrue: (Math.abs(phase) * 40) % 360,
      knots: mostKnots * Math.abs(Math.sin(phase)),
    };
  };
const neighbours = (awayMetres: number, mostKnots: number) =>
  Array.from({ length: 12 }, (_, index) => ({
    station: { mmsi: 338_300_000 + index, name: `MOORED ${index}` },
    track: creeping(awayMetres * (1 + (index % 4)), awayMetres * Math.floor(index / 4), mostKnots),
  }));

interface Scene {
  own?: Track;
  others?: readonly { station: Station; track: Track }[];
  also?(second: number): string[];
  /** When the boat's GPS says nothing. */
  isMute?(second: number): boolean;
}

function play({ own = moored([0, 0]), others = [], also = () => [], isMute = () => false }: Scene) {
  const listeners = new Set<(event: NmeaEvent) => void>();
  const say = (event: NmeaEvent) => {
    for (const listener of listeners) listener(event);
  };
  const open = { kind: 'open', since: Date.now() };
  const answer = async () => ({ status: 'ok' as const, value: open }) as never;
  const bridge = {
    status: answer,
    start: answer,
    stop: answer,
    subscribe(listener: (event: NmeaEvent) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const inForce = steadySource(networkFeedVoice);
  const position = new PositionReader({
    source: new DesktopFeedSource({ bridge, inForce, logFailure: console.error }),
    tuning: NMEA_FIX_QUALITY_TUNING,
    tickMs: NMEA_TICK_MS,
    inForce,
  });
  const heard: string[] = [];
  const lookout = new AisLookout({
    bridge,
    ownShip: () => ownFixForAis(position.get()),
    speaker: {
      play: (tone) => void (heard.at(-1) === (tone ?? 'silence') || heard.push(tone ?? 'silence')),
      dispose() {},
    },
    loadN2k: async () => ({ createAisReader }),
  });
  position.start();
  const end = lookout.start();
  lookout.setTerms({
    isLayerShown: true,
    ownMmsi: null,
    limits: { cpaMetres: 926, tcpaSeconds: 600 },
  });

  let second = 0;
  let isCut = false;
  const report = (station: Station, motion: Motion, at: Date, index: number) => [
    ...((second + index) % 5 === 0
      ? classAPosition({ station, motion, second: at.getUTCSeconds() })
      : []),
    ...(second === index ? classAStatic(station) : []),
  ];
  return {
    lookout,
    async pass(seconds: number) {
      for (const last = second + seconds; second < last; second += 1) {
        const at = new Date();
        const lines = [
          ...(isMute(second) ? [] : positionSentences(own(second), at)),
          ...others.flatMap(({ station, track }, index) =>
            report(station, track(second), at, index),
          ),
          ...also(second),
        ];
        if (!isCut) say({ kind: 'lines', lines });
        await vi.advanceTimersByTimeAsync(1000);
      }
    },
    cut() {
      isCut = true;
      say({ kind: 'status', status: { kind: 'closed', reason: 'refused', retryInMs: 1000 } });
    },
    mend() {
      isCut = false;
      say({ kind: 'status', status: { kind: 'connecting', attempt: 1 } });
      say({ kind: 'status', status: open });
    },
    /** What sounded since the last time, and what stands in the list now. */
    told() {
      const { alerts, watch } = lookout.get();
      const texts = alerts.alerts.map((alert) => {
        const row = watch?.rows.find(({ target }) => 'mmsi' in alert && target.mmsi === alert.mmsi);
        return alertText(alert, row, watch ?? { state: 'watching', lost: null }, 'metric').replace(
          / · CPA.*/,
          ' · CPA',
        );
      });
      return [heard.splice(0).join(', '), ...texts];
    },
    isNeeded: () => isWatchNeeded(lookout.get()),
    end() {
      end();
      position.stop();
    },
  };
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 5, 1, 22) });
});
afterEach(() => {
  vi.useRealTimers();
});

it.each([
  ['at a berth', creeping(0, 0, 0.6), neighbours(6, 0.5)],
  ['at anchor', creeping(0, 0, 0.7), neighbours(80, 0.7)],
])('is silent all night %s', async (_, own, others) => {
  const scene = play({ own, others });
  await scene.pass(900);
  expect(scene.told()).toEqual(['silence']);
  expect(scene.lookout.get().watch?.rows).toHaveLength(others.length);
});

/** In a breeze a boat at anchor swings from side to side, at a knot and a half; another wind takes her along. */
const sheering =
  (x: number, y: number, turnedMetres: number, inSeconds: number): Track =>
  (second) => {
    const phase = second / 19 + x;
    const speed = Math.cos(phase) * 0.8;
    const turned = Math.min(1, Math.max(0, (second - 300) / inSeconds)) * turnedMetres;
    return {
      at: [x + 15 * Math.sin(phase), y + turned],
      courseTrue: speed > 0 ? 90 : 270,
      knots: Math.abs(speed) * 1.94,
    };
  };

it.each([
  ['in a breeze', 0, 1],
  ['after the wind has turned', 60, 200],
  ['while the tide turns', 80, 1200],
])('lets a crew sleep that lies at anchor %s, until a ferry comes', async (_, turned, within) => {
  const others = neighbours(80, 0).map(({ station }, index) => ({
    station,
    track: sheering(80 * (1 + (index % 4)), 80 * Math.floor(index / 4), turned, within),
  }));
  const comes = through([60, 0], 2000, 0, 18);
  const scene = play({
    own: sheering(0, 0, turned, within),
    others: [...others, { station: FERRY, track: comes }],
  });
  await scene.pass(800);
  scene.lookout.acknowledgeAll();
  scene.told();
  await scene.pass(500);
  expect(scene.told()).toEqual(['silence']);
  await scene.pass(500);
  expect(scene.told()).toEqual(['silence, approach', 'HALYARD FERRY · CPA']);
});

/** Lies still for five minutes, then drags her anchor to the south. */
const dragging =
  (y: number): Track =>
  (second) => {
    const isAdrift = second >= 300;
    const gone = isAdrift ? (second - 300) * 0.77 : 0;
    return { at: [0, y - gone], courseTrue: 180, knots: isAdrift ? 1.5 : 0 };
  };

it.each([
  ['a neighbour', moored([0, 0]), dragging(70)],
  ['the boat herself', dragging(0), moored([0, -70])],
])('warns when %s drags her anchor, well before they touch', async (_, own, track) => {
  const scene = play({ own, others: [{ station: { ...FERRY, status: 1 }, track }] });
  await scene.pass(300);
  expect(scene.told()).toEqual(['silence']);
  await scene.pass(45);
  expect(scene.told()).toEqual(['silence, approach', 'HALYARD FERRY · CPA']);
});

it.each([
  ['near others', [{ station: FERRY, track: moored([9000, 0]) }]],
  ['where nobody else is heard', []],
])(
  'says %s that a trawler on alarm has fallen silent, not that she has passed',
  async (_, others) => {
    const station = { mmsi: 244_000_111, name: 'TRAWLER', status: 7 };
    const own = {
      station: { mmsi: 338_123_456, name: 'OWN' },
      motion: moored([0, 0])(0),
      second: 0,
    };
    const track = through([0, 60], 420, 90, 2.6);
    const scene = play({
      others,
      also: (second) => [
        ...(second % 30 === 0 ? classBPosition(own, true) : []),
        ...(second <= 120 && second % 10 === 0
          ? classAPosition({ station, motion: track(second), second: 0 })
          : []),
      ],
    });
    await scene.pass(650);
    expect(scene.told()).toEqual(['approach', 'MMSI 244000111']);
    await scene.pass(20);
    expect(scene.told()[0]).toBe('approach, lost');
  },
);

const alarmed = { others: [{ station: FERRY, track: ferry }, ...neighbours(80, 0.7)] };

it('warns a boat at anchor of a ferry, and of nothing else', async () => {
  const scene = play(alarmed);
  await scene.pass(10);
  expect(scene.told()).toEqual(['approach', 'HALYARD FERRY · CPA']);
});

it('goes on after a cable was loose for a moment: nobody vanishes, and what was acknowledged stays', async () => {
  const scene = play(alarmed);
  await scene.pass(20);
  scene.lookout.acknowledgeAll();
  scene.told();
  for (let times = 0; times < 3; times += 1) {
    scene.cut();
    await scene.pass(2);
    expect(scene.lookout.get().picture.targets).toHaveLength(13);
    scene.mend();
    await scene.pass(6);
  }
  expect(scene.told()).toEqual(['silence', 'HALYARD FERRY · CPA']);
});

it('tells of a feed that stays away, and takes up the alarm where it was', async () => {
  const scene = play(alarmed);
  await scene.pass(20);
  scene.lookout.acknowledgeAll();
  scene.told();
  scene.cut();
  await scene.pass(70);
  expect(scene.told()).toEqual(['silence, lost', 'Alarms stopped: feed lost.', 'HALYARD FERRY']);
  scene.mend();
  await scene.pass(10);
  expect(scene.told()).toEqual(['lost, silence', 'HALYARD FERRY · CPA']);
});

it('calls for a beacon before it knows where it is, and leads there as soon as it does', async () => {
  const calls = (second: number, place: { latitude: number; longitude: number }) =>
    second % 10 === 0
      ? vdmSentences([...head(1, 970_123_456), [14, 4], [0, 8], ...motion(place), [0, 40]])
      : [];
  const scene = play({
    also: (second) =>
      calls(
        second,
        second < 60 ? { latitude: 91, longitude: 181 } : { latitude: 42.37, longitude: -71.05 },
      ),
  });
  await scene.pass(30);
  expect(scene.told()).toEqual([
    'distress',
    'AIS-SART MMSI 970123456 is transmitting. · no position yet',
  ]);
  await scene.pass(40);
  expect(scene.told()).toEqual([
    'distress',
    'AIS-SART MMSI 970123456 is transmitting. · RNG 0.60 nm · BRG 000°T',
  ]);
});

it('tells of the ferry before the moored boats that lie just as close ahead', async () => {
  const moorings = neighbours(40, 0);
  const scene = play({
    own: through([0, 0], 0, 0, 5),
    others: [...moorings, { station: FERRY, track: through([0, 900], 180, 0, 18) }],
  });
  await scene.pass(30);
  const [, first, ...others] = scene.told();
  expect(first).toBe('HALYARD FERRY · CPA');
  expect(others.length).toBeGreaterThan(1);
  scene.lookout.acknowledge(`approach:${FERRY.mmsi}`);
  // The next row doesn't slip under the finger that has just pressed.
  expect(scene.told()[1]).toBe('HALYARD FERRY · CPA');
});

it('sounds once for a beacon that drifts fast, and keeps its place through missed bursts', async () => {
  const drifting = motion({ latitude: 42.37, longitude: -71.05, sog: 40, cog: 900 });
  const scene = play({
    also: (second) =>
      second % 60 === 0 && second !== 120
        ? vdmSentences([...head(1, 972_123_456), [14, 4], [0, 8], ...drifting, [0, 40]])
        : [],
  });
  await scene.pass(10);
  scene.lookout.acknowledge('distress:972123456');
  scene.told();
  await scene.pass(290);
  expect(scene.told()[0]).toBe('silence');
  expect(scene.lookout.get().picture.targets).toMatchObject([{ staleness: 'current' }]);
});

it('shows where a beacon called last until its silence is noted, and nothing of one under test', async () => {
  const call = (mmsi: number, status: number) =>
    vdmSentences([
      ...head(1, mmsi),
      [status, 4],
      [0, 8],
      ...motion({ latitude: 42.37, longitude: -71.05 }),
      [0, 40],
    ]);
  const tested = messageLine(
    n2kMessage(129038, { userId: 972_000_002, navStatus: 15, latitude: 42.37, longitude: -71.05 }),
  )!;
  const scene = play({
    others: [{ station: FERRY, track: moored([9000, 0]) }],
    also: (second) =>
      second < 60 ? [...call(970_000_001, 14), ...call(972_000_001, 15), tested] : [],
  });
  await scene.pass(30);
  const seen = () => scene.lookout.get().picture.targets.map(({ mmsi }) => mmsi);
  expect(seen()).toHaveLength(4);
  expect(scene.told()).toHaveLength(2);
  scene.lookout.acknowledge('distress:970000001');
  await scene.pass(900);
  expect(scene.told()).toEqual(['silence', 'AIS-SART MMSI 970000001: no longer heard.']);
  expect(seen()).toEqual([FERRY.mmsi, 970_000_001]);
  scene.lookout.acknowledge('distress:970000001');
  await scene.pass(1);
  expect([scene.told(), seen()]).toEqual([['silence'], [FERRY.mmsi]]);
});

it('keeps the ferry on alarm among five hundred invented beacons', async () => {
  const scene = play({
    others: [{ station: FERRY, track: ferry }],
    also: (second) =>
      Array.from({ length: 10 }, (_, index) => {
        const station = { mmsi: 970_000_000 + second * 10 + index, name: '', status: 14 };
        return classAPosition({ station, motion: moored([0, 3000])(0), second: 0 });
      }).flat(),
  });
  await scene.pass(50);
  expect(scene.told()).toContain('HALYARD FERRY · CPA');
});

it('tells each second how near a yacht is that reports twice a minute, until she is there', async () => {
  const station = { mmsi: 338_000_001, name: 'FAST YACHT' };
  const arrival = 120;
  const track = through([0, 0], arrival, 250, 25);
  const scene = play({
    also: (second) =>
      second % 30 === 0 ? classBPosition({ station, motion: track(second), second: 0 }) : [],
  });
  await scene.pass(1);
  for (let second = 1; second < arrival - 1; second += 1) {
    await scene.pass(1);
    const { encounter } = scene.lookout.get().watch!.rows[0]!;
    expect(encounter).toMatchObject({ motion: 'closing', cpaMetres: expect.closeTo(0, -1) });
    expect(encounter).toHaveProperty('tcpaSeconds', expect.closeTo(arrival - second - 1, 0));
  }
});

it('knows at once whom it heard while the vessels were hidden', async () => {
  const scene = play({ others: [{ station: FERRY, track: ferry }] });
  const terms = { ownMmsi: null, limits: { cpaMetres: 926, tcpaSeconds: 600 } };
  scene.lookout.setTerms({ ...terms, isLayerShown: false });
  await scene.pass(20);
  expect(scene.told()).toEqual(['silence']);
  scene.lookout.setTerms({ ...terms, isLayerShown: true });
  expect(scene.told()).toEqual(['approach', 'HALYARD FERRY · CPA']);
});

it('bears with a GPS that is silent for nine seconds, and no longer', async () => {
  const scene = play({ ...alarmed, isMute: (second) => second > 20 && second < 30 });
  await scene.pass(20);
  scene.told();
  await scene.pass(20);
  expect(scene.told()).toEqual(['approach', 'HALYARD FERRY · CPA']);
});

it('shows offshore that nobody is heard, and sounds only when the own transponder is silent, too', async () => {
  const own: Station = { mmsi: 338_123_456, name: 'TRIAL BOAT' };
  const at = (place: Track, station: Station) => ({ station, motion: place(0), second: 0 });
  const scene = play({
    also: (second) => [
      ...(second < 60 ? classAPosition(at(moored([9000, 0]), FERRY)) : []),
      // Some transponders pass on what they send as if they had heard it.
      ...(second < 600 && second % 30 === 0
        ? [true, false].flatMap((isOwn) => classBPosition(at(moored([0, 0]), own), isOwn))
        : []),
    ],
  });
  const limits = { cpaMetres: 926, tcpaSeconds: 600 };
  scene.lookout.setTerms({ isLayerShown: true, ownMmsi: own.mmsi, limits });
  await scene.pass(600);
  expect(scene.told()).toEqual(['silence']);
  expect(scene.lookout.get().watch?.problems).toEqual(['aisSilent']);
  await scene.pass(600);
  expect(scene.told()).toEqual(['silence, lost', 'Alarms stopped: no AIS heard.']);
});

it('listens anew after the computer has slept, before it says that nobody is heard', async () => {
  const ship = { station: FERRY, motion: moored([9000, 0])(0), second: 0 };
  const scene = play({
    also: (second) => (second % 180 === 0 && second < 400 ? classAPosition(ship) : []),
  });
  await scene.pass(300);
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  await scene.pass(400);
  expect(scene.told()).toEqual(['silence']);
  await scene.pass(100);
  expect(scene.told()).toEqual(['silence, lost', 'Alarms stopped: no AIS heard.']);
});

it('is needed under way, and at anchor from the first alarm until the ferry is clear', async () => {
  const sailing = play({
    own: through([0, 0], 90, 0, 5),
    also: (second) =>
      second < 5 ? classAPosition({ station: FERRY, motion: moored([9000, 0])(0), second: 0 }) : [],
  });
  expect(sailing.isNeeded()).toBe(false);
  for (const [seconds, state] of [
    [5, 'watching'],
    [600, 'aisSilent'],
  ] as const) {
    await sailing.pass(seconds);
    expect([sailing.isNeeded(), sailing.lookout.get().watch?.state]).toEqual([true, state]);
  }
  const limits = { cpaMetres: 926, tcpaSeconds: 600 };
  sailing.lookout.setTerms({ isLayerShown: false, ownMmsi: null, limits });
  expect(sailing.isNeeded()).toBe(false);
  sailing.end();

  const anchored = play({
    own: creeping(0, 0, 0.7),
    others: [{ station: FERRY, track: ferry }],
  });
  await anchored.pass(20);
  anchored.lookout.acknowledgeAll();
  expect(anchored.isNeeded()).toBe(true);
  await anchored.pass(220);
  expect([anchored.isNeeded(), anchored.lookout.get().alerts.alerts.length]).toEqual([false, 1]);
});

it('is needed again and again by a boat that drifts in a calm, and never at a berth', async () => {
  const others = [{ station: FERRY, track: moored([9000, 0]) }];
  const minutes = async (own: Track) => {
    const scene = play({ own, others });
    let needed = '';
    for (let minute = 0; minute < 60; minute += 1) {
      await scene.pass(60);
      needed += scene.isNeeded() ? '+' : '-';
    }
    scene.end();
    return needed;
  };
  // The computer may sleep after ten minutes without.
  expect((await minutes(through([0, 0], 0, 90, 0.2))).slice(15)).not.toContain('-'.repeat(9));
  expect(await minutes(creeping(0, 0, 0.6))).not.toContain('+');
});

it('leaves nothing behind, however often its line is pulled', async () => {
  const before = vi.getTimerCount();
  const scene = play(alarmed);
  await scene.pass(5);
  const running = vi.getTimerCount();
  for (let times = 0; times < 100; times += 1) {
    scene.cut();
    await scene.pass(3);
    scene.mend();
    await scene.pass(3);
  }
  expect(vi.getTimerCount()).toBe(running);
  scene.end();
  expect(vi.getTimerCount()).toBe(before);
});
