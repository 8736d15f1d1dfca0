/*
 * Puts the feeds, the boat locator and the AIS lookout to work in one process, above plugs that
 * are fed from a list of lines. Data runs from speak into the open wires, through the feeds to
 * their news, and over the bridge to the locator and the lookout. Plugs keeps the second of the
 * latest step, and by it decides what can be opened until the next one. A caller speaks step by
 * step, reads position, lookout and tone in between, and calls leave at the end.
 */
import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import type { Readable } from 'node:stream';
import type { NmeaEvent } from '../../../../src/desktop-bridge/desktop-bridge.ts';
import { whereOf } from '../../../../src/instruments/feeds/feed-records.ts';
import {
  createAisReader,
  createOwnShipReader,
} from '../../../../src/instruments/feeds/n2k-readers.ts';
import {
  NMEA_FIX_QUALITY_TUNING,
  NMEA_TICK_MS,
} from '../../../../src/instruments/nmea/nmea-tuning.ts';
import { AisLookout } from '../../../../src/site/ais/ais-lookout.ts';
import type { AlarmTone } from '../../../../src/site/ais/alarms/alerts.ts';
import { ownFixForAis } from '../../../../src/site/ais/own-fix.ts';
import { BoatLocator } from '../../../../src/site/position/boat-locator.ts';
import { DesktopFeedSource } from '../../../../src/site/position/sources/desktop-feed-source.ts';
import { followedFeed } from '../../../../src/site/position/sources/followed-feed.ts';
import { steadySource } from '../../../../src/site/position/sources/source-in-force.ts';
import { networkFeedVoice } from '../../../../src/site/position/words/feed-voices.ts';
import type { FeedMaker, ReadableSource } from '../feeds/feed-for.ts';
import { NmeaCanFeed } from '../feeds/nmea-can.ts';
import { NmeaFeed } from '../feeds/nmea-feed.ts';
import { NmeaSerialFeed } from '../feeds/nmea-serial.ts';
import { PortsInUse } from '../feeds/ports-in-use.ts';
import { Kept } from '../instrument-feeds.fixture.ts';
import { InstrumentFeeds } from '../instrument-feeds.ts';
import type { Line } from './lines.fixture.ts';

/** An open socket, device or capture, as far as a feed needs one. */
class Wire extends EventEmitter {
  /**
   * One object plays socket, serial stream and capture process alike: as stdout is the wire
   * itself, whatever is emitted on it reaches the reader of any of them. The two null codes below
   * are those of a process that still runs.
   */
  readonly stdout = this;
  readonly exitCode = null;
  readonly signalCode = null;
  destroyed = false;
  setEncoding = () => this;
  setNoDelay = () => this;
  setKeepAlive = () => this;
  /**
   * Ends quietly, with no 'close' emitted; from then on speak passes over this wire.
   */
  destroy = () => {
    this.destroyed = true;
    return this;
  };
  kill = () => this.emit('exit', 0);
}

/** The plugs of all instruments, in and out. */
class Plugs {
  readonly #lines: readonly Line[];
  /**
   * Holds one wire for each line, the one opened last: plugging in again replaces the former.
   */
  readonly #open = new Map<Line, Wire>();
  #second = 0;

  constructor(lines: readonly Line[]) {
    this.#lines = lines;
  }

  isIn = (known: ReadableSource): boolean => this.#plugged(known) !== undefined;

  plug(known: ReadableSource): Wire {
    const line = this.#plugged(known);
    // Fails as a missing device does, with a code that callers can tell apart. From openPort and
    // startCapture this becomes a rejected promise, from the TCP connect it is thrown at once.
    if (!line) throw Object.assign(new Error('gone'), { code: 'ENOENT' });
    const wire = new Wire();
    this.#open.set(line, wire);
    return wire;
  }

  /** Lets everything be said that is said in one step; answers it, in a text for each line. */
  speak(second: number, utc: Date): string[] {
    this.#second = second;
    return this.#lines.map((line) => {
      // A line speaks in each step, pulled or not, and what it says while no wire is open is lost.
      // It must be called on the line, as it reads its transponder through "this".
      const said = line.says(second, utc);
      const wire = this.#open.get(line);
      const isIn = line.isPlugged(second);
      if (wire && !wire.destroyed) {
        if (!isIn) this.#pull(line, wire);
        else if (said) {
          // Bytes arrive as they like, not line by line.
          const cut = Math.round(second * 7919) % said.length;
          // The cut moves with the second, so that a sentence may be torn anywhere: at second 3, a
          // text of 100 characters gives 23757 % 100, which is 57 characters first and 43 after.
          // An empty text has been ruled out above, as the remainder would be NaN.
          wire.emit('data', said.slice(0, cut));
          wire.emit('data', said.slice(cut));
        }
      }
      return `${second} s, ${whereOf(line.source)}${isIn ? `\n${said}` : ' (pulled)'}`;
    });
  }

  #plugged(known: ReadableSource): Line | undefined {
    // Compared by place and not by identity, since a source that went through JSON is another
    // object. Here isPlugged is taken off its line, so it must not depend on "this".
    return this.#lines.find(
      ({ source, isPlugged }) => whereOf(source) === whereOf(known) && isPlugged(this.#second),
    );
  }

  #pull(line: Line, wire: Wire): void {
    // Without a farewell the wire stays open and merely falls silent. If the line comes back
    // before the feed has destroyed the wire, data goes on over the same one.
    if (!line.saysFarewell) return;
    this.#open.delete(line);
    wire.emit(line.source.kind === 'serial' ? 'end' : 'close', 7);
  }
}

const NOBODY_LOOKS = () => Promise.reject(new Error('nobody looks on the network'));

/** The application aboard: its core process with the chosen instruments, and the chart's page. */
export async function goAboard(lines: readonly Line[], isPinned: boolean) {
  const plugs = new Plugs(lines);
  // One register for all serial feeds made below, so that they share what it knows; each path is
  // resolved to itself.
  const ports = new PortsInUse(async (path) => path);
  const feedFor: FeedMaker = (source, events) => {
    switch (source.kind) {
      case 'tcp': {
        const connect = () => {
          const wire = plugs.plug(source);
          // Emitted only after the wire has been returned, or the feed would have had no chance to
          // listen for it.
          queueMicrotask(() => wire.emit('connect'));
          return wire as unknown as Socket;
        };
        return new NmeaFeed(source, events, { connect });
      }
      case 'serial':
        return new NmeaSerialFeed(source, events, {
          platform: 'other',
          ports,
          listDevices: () => Promise.reject(new Error('nobody lists them')),
          openPort: async () => plugs.plug(source) as unknown as Readable,
        });
      case 'can':
        return new NmeaCanFeed(source, events, {
          listInterfaces: async () => [{ name: source.interface, up: plugs.isIn(source) }],
          async startCapture() {
            const wire = plugs.plug(source);
            // The wire is handed over through a promise, so a timer is used here: it fires after
            // the awaiting feed has gone on and put its listeners in place.
            setTimeout(() => wire.emit('data', '#bound\n'));
            return wire as unknown as ChildProcess;
          },
        });
      default:
        throw new Error(`nothing aboard speaks ${source.kind}`);
    }
  };
  const sources = lines.map(({ source }) => source);
  // Only TCP gateways are remembered and picked by id. Serial and CAN sources are found through
  // the machine's lists below.
  const remembered = sources.flatMap((source) =>
    source.kind === 'tcp'
      ? { id: `tcp:${source.host}:${source.port}`, label: 'Gateway', source }
      : [],
  );
  const mode = {
    mode: isPinned ? 'pinned' : 'automatic',
    picked: remembered.map(({ id }) => id),
    remembered,
  };
  // A pinned boat needs at least one line, and its first is the choice. Otherwise this is null,
  // and so is the content of the source file.
  const chosen = isPinned ? sources[0]! : null;
  const feeds = await InstrumentFeeds.restore({
    platform: 'linux',
    sourceFile: new Kept(chosen && JSON.stringify(chosen)),
    modeFile: new Kept(JSON.stringify(mode)),
    feedFor,
    machine: {
      // Both lists name every source of their kind even while it is pulled. That it is gone shows
      // only on opening it, or in the interfaces that the CAN feed lists for itself.
      listCan: async () =>
        sources.flatMap((source) =>
          source.kind === 'can' ? { name: source.interface, up: true } : [],
        ),
      listSerial: async () =>
        sources.flatMap((source) =>
          source.kind === 'serial' ? { path: source.path, label: source.path, usb: true } : [],
        ),
      probeSerial: async () => ({
        state: 'identified',
        protocol: 'nmea0183',
        baud: 38_400,
        sample: '',
      }),
      probeUdp: async () => [],
      searchNetwork: NOBODY_LOOKS,
    },
    watchedKeys: [
      { scope: 'can', everyMs: 2000, read: async () => '' },
      { scope: 'serial', everyMs: 2000, read: async () => '' },
    ],
    log() {},
  });

  // The cast to never lets one helper answer for all of the bridge's methods, whatever type each
  // promises.
  const ok = async <Value>(value: Value) => ({ status: 'ok', value }) as never;
  // Makes the method rather than calling it: the demand changes when the page calls, and the
  // status answered is the one after that change. The two holders are held and released apart from
  // each other.
  const hold = (holder: 'client' | 'targets', isHeld: boolean) => () => {
    if (isHeld) feeds.demand.hold(holder);
    else feeds.demand.release(holder);
    return ok(feeds.status);
  };
  const bridge = {
    status: () => ok(feeds.status),
    start: hold('client', true),
    stop: hold('client', false),
    holdForTargets: hold('targets', true),
    releaseForTargets: hold('targets', false),
    inventory: () => ok(feeds.inventory),
    subscribeInventory: (listener: (inventory: unknown) => void) =>
      feeds.news.on('inventory', () => listener(feeds.inventory)),
    subscribe(listener: (event: NmeaEvent) => void) {
      const ends = [
        feeds.news.on('status', (status) => listener({ kind: 'status', status })),
        feeds.news.on('lines', (told) => listener({ kind: 'lines', lines: [...told] })),
      ];
      return () => {
        for (const end of ends) end();
      };
    },
  };

  const followed = followedFeed(bridge as never, { chosen, isAutomatic: !isPinned });
  // The choice would be read from the page's settings, of which there are none here.
  const inForce = chosen ? steadySource(networkFeedVoice, chosen) : followed;
  const position = new BoatLocator({
    kind: 'instrument',
    source: new DesktopFeedSource({
      bridge,
      inForce,
      loadN2k: async () => ({ createOwnShipReader }),
      logFailure: console.error,
    }),
    tuning: NMEA_FIX_QUALITY_TUNING,
    tickMs: NMEA_TICK_MS,
    inForce,
    ...(!chosen && { follow: followed.follow }),
    launch: { kind: 'feed' },
  });
  let tone: AlarmTone | null = null;
  const lookout = new AisLookout({
    bridge,
    // Asked anew each time, so the lookout measures from the locator's latest position.
    ownShip: () => ownFixForAis(position.get()),
    speaker: {
      play(told) {
        tone = told;
      },
      dispose() {},
    },
    loadN2k: async () => ({ createAisReader }),
  });
  // Both begin only now, when everything they read is in place; each returns what ends it.
  const ends = [position.start({}), lookout.start()];
  return {
    feeds,
    position,
    lookout,
    // A function, since play replaces the variable later; a plain property would stay null for
    // good.
    tone: () => tone,
    disagreement: () => feeds.status.disagree?.metres ?? null,
    speak: (second: number, utc: Date) => plugs.speak(second, utc),
    leave() {
      // The readers end first, as they may still call the bridge, which needs the feeds.
      for (const end of ends) end();
      feeds.dispose();
    },
  };
}

export type Aboard = Awaited<ReturnType<typeof goAboard>>;
