import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { NmeaEvent } from '../../desktop-bridge/desktop-bridge.ts';
import {
  type Bits,
  head,
  motion,
  vdmSentences,
} from '../../instruments/ais/ais-message.fixture.ts';
import { createAisReader } from '../../instruments/feeds/n2k-readers.ts';
import { messageLine } from '../../instruments/n2k/frame.ts';
import { n2kMessage } from '../../instruments/n2k/n2k-message.fixture.ts';
import { toHex } from '../../lib/hex.ts';
import { AisLookout, type AisTerms } from './ais-lookout.ts';
import type { AlarmTone } from './alarms/alerts.ts';
import type { AisOwnShip } from './alarms/watch.ts';

const SHIP = 244_000_001;
const BEACON = 970_000_001;

const report = (mmsi: number, longitude = 0.008, status = 0): string[] => {
  const fields: Bits[] = [
    ...head(1, mmsi),
    [status, 4],
    [0, 8],
    ...motion({ latitude: 0, longitude, sog: 100, cog: 2700 }),
    [0, 40],
  ];
  return vdmSentences(fields);
};

/** The same, as the boat's own transponder says it to her. */
const asOwn = (sentence: string): string => {
  const sum = Number.parseInt(sentence.slice(-2), 16) ^ ('M'.charCodeAt(0) ^ 'O'.charCodeAt(0));
  return sentence.replace('VDM', 'VDO').slice(0, -2) + toHex(sum, 2);
};

const OPEN = { kind: 'open', since: 0 };
const CLOSED = { kind: 'closed', reason: 'positionLost', retryInMs: 5000 };
const inventory = (ais: string | null) => ({
  sources: [{ id: 'tcp:ais:10110', label: 'Masthead AIS', state: 'identified' }],
  chosen: { position: null, ais },
  picked: [],
});

function harbour({ status = OPEN as object, ais = null as string | null } = {}) {
  const listeners: ((event: NmeaEvent) => void)[] = [];
  const inventories: ((value: unknown) => void)[] = [];
  const held: string[] = [];
  const ok = async (value?: unknown) => ({ status: 'ok' as const, value }) as never;
  const own: { ship: AisOwnShip } = {
    ship: {
      kind: 'current',
      get fixAt() {
        return Date.now();
      },
      latitude: 0,
      longitude: 0,
      sogKnots: 0,
      cogDegreesTrue: null,
    },
  };
  const tones: (AlarmTone | null)[] = [];
  const sound = (tone: AlarmTone | null) => void (tone !== tones.at(-1) && tones.push(tone));
  const loadN2k = vi.fn(async () => {
    throw new Error('offline');
  });
  const lookout = new AisLookout({
    bridge: {
      status: () => ok(status),
      inventory: () => ok(inventory(ais)),
      subscribe: (listener) => {
        listeners.push(listener);
        return () => listeners.splice(0);
      },
      subscribeInventory: (listener) => {
        inventories.push(listener);
        return () => inventories.splice(0);
      },
      holdForTargets: () => ok(held.push('hold')),
      releaseForTargets: () => ok(held.push('release')),
    },
    ownShip: () => ({ ...own.ship }),
    speaker: { play: sound, dispose: () => sound(null) },
    loadN2k,
  });
  const terms: AisTerms = {
    isLayerShown: true,
    ownMmsi: null,
    limits: { cpaMetres: 926, tcpaSeconds: 600 },
  };
  lookout.setTerms(terms);
  const end = lookout.start();
  return {
    lookout,
    own,
    tones,
    held,
    loadN2k,
    end,
    listeners,
    setTerms: (changes: Partial<AisTerms>) => lookout.setTerms({ ...terms, ...changes }),
    say: (...lines: string[]) => listeners[0]?.({ kind: 'lines', lines }),
    feed: (state: object) => listeners[0]?.({ kind: 'status', status: state }),
    choose: (id: string | null) => inventories[0]?.(inventory(id)),
    seen: () => lookout.get().picture.targets.map(({ mmsi }) => mmsi),
    state: () => lookout.get().watch?.state,
  };
}

const second = (count = 1) => vi.advanceTimersByTimeAsync(count * 1000);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the lookout', () => {
  it('raises the alarm for a ship on collision course, and falls silent when it ends', async () => {
    const { say, tones, end, held, listeners, lookout } = harbour();
    await second();
    expect(lookout.get().watch).toBeNull();
    say(...report(SHIP));
    await second();
    expect(tones.at(-1)).toBe('approach');
    lookout.silence();
    expect(tones.at(-1)).toBeNull();
    say(...report(BEACON, 0.02, 14));
    await second();
    expect(tones.at(-1)).toBe('distress');
    end();
    expect([tones.at(-1), held, listeners]).toEqual([null, ['hold', 'release'], []]);
  });

  it('tells of the position that the boat has lost', async () => {
    const { say, own, state, lookout, tones } = harbour();
    say(...report(SHIP, 1));
    await second();
    own.ship = { kind: 'lost' };
    await second(10);
    expect(state()).toBe('watching');
    await second();
    expect([state(), tones.at(-1)]).toEqual(['ownPositionLost', 'lost']);
    lookout.acknowledge('watchLost');
    await second(3);
    expect(lookout.get().alerts.alerts).toEqual([]);
  });

  it('is content with a position that comes only when the boat has moved', async () => {
    const { say, own, state } = harbour();
    say(...report(SHIP, 1));
    own.ship = { ...own.ship, fixAt: Date.now() } as AisOwnShip;
    await second(60);
    expect(state()).toBe('watching');
  });

  it('goes on with AIS while no instrument has a position, until AIS is gone as well', async () => {
    const { say, feed, choose, seen, state, lookout } = harbour({ ais: 'tcp:ais:10110' });
    await second();
    say(...report(SHIP));
    feed(CLOSED);
    await second();
    expect([seen(), state(), lookout.get().sourceLabel]).toEqual([
      [SHIP],
      'watching',
      'Masthead AIS',
    ]);
    choose(null);
    await second(11);
    expect([seen(), state()]).toEqual([[SHIP], 'feedLost']);
  });

  it('watches beacons without holding the feed while vessels are hidden', async () => {
    const { say, setTerms, seen, held, tones, lookout } = harbour();
    setTerms({ isLayerShown: false });
    say(...report(SHIP), ...report(BEACON, 0.02, 14));
    await second();
    expect([seen(), tones.at(-1), held]).toEqual([[BEACON], 'distress', ['hold', 'release']]);
    expect(lookout.get().watch?.distressWatch).toBe('watching');
  });

  it('knows the boat by her own transponder, and warns of no collision with her', async () => {
    const { say, seen, tones } = harbour();
    await second();
    const line = report(SHIP)[0]!;
    say(line, asOwn(line), line);
    await second();
    expect([seen(), tones]).toEqual([[], [null]]);
  });

  it('leaves out what the boat sends herself, and messages joined from two instruments', async () => {
    const { say, choose, seen, setTerms, lookout } = harbour({ ais: 'one' });
    await second();
    say(asOwn(report(244_000_009)[0]!));
    const [first, rest] = vdmSentences(
      [...head(5), [0, 2], [0, 30], ['WH1', 42], ['HALYARD', 120], [70, 8], [0, 184]],
      { sequenceId: '3' },
    );
    say(...report(244_000_001), first!);
    choose('two');
    say(rest!);
    await second();
    expect(lookout.get().picture.targets).toMatchObject([{ mmsi: SHIP, name: null }]);
    say(first!, rest!);
    setTerms({});
    expect(lookout.get().picture.targets).toMatchObject([{ mmsi: SHIP, name: 'HALYARD' }]);
    setTerms({ ownMmsi: SHIP });
    expect([seen(), lookout.get().picture.hiddenOwnMmsi]).toEqual([[], SHIP]);
  });

  it('misses no report that comes while the reader for NMEA 2000 is fetched', async () => {
    const { say, loadN2k, seen } = harbour();
    loadN2k.mockImplementation(async () => ({ createAisReader }) as never);
    const place = { latitude: 0, longitude: 0.01 };
    say(messageLine(n2kMessage(129039, { userId: SHIP, ...place }))!);
    await second();
    expect(seen()).toEqual([SHIP]);
  });

  it('tries again after five seconds when the reader for NMEA 2000 does not load', async () => {
    const failed = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { say, loadN2k } = harbour();
    const line = '@41F80EFF01#00';
    say(line, line);
    await second(4);
    say(line);
    expect(loadN2k).toHaveBeenCalledTimes(1);
    await second(2);
    say(line);
    expect(loadN2k).toHaveBeenCalledTimes(2);
    await second();
    expect(failed).toHaveBeenCalledTimes(2);
    failed.mockRestore();
  });
});
