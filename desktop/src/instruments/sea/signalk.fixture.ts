import { type Motion, MPS_PER_KNOT } from '../../../../services/instruments/tracks.ts';
import {
  NMEA_FIX_QUALITY_TUNING,
  NMEA_TICK_MS,
} from '../../../../src/instruments/nmea/nmea-tuning.ts';
import { SignalKClient } from '../../../../src/instruments/signalk/client.ts';
import { SIGNALK_PATHS } from '../../../../src/instruments/signalk/position-reader.ts';
import type { SocketEvents } from '../../../../src/instruments/signalk/stream.ts';
import type { Dice } from '../../../../src/lib/dice.fixture.ts';
import { toRadians } from '../../../../src/lib/geodesy.ts';
import { BoatLocator } from '../../../../src/site/position/boat-locator.ts';
import { steadySource } from '../../../../src/site/position/sources/source-in-force.ts';
import { signalKVoice } from '../../../../src/site/position/words/signalk-voice.ts';
import { pluggedIn } from './lines.fixture.ts';
import { lifeOf, onBattery, placeOnBus, type Receiver, seenBy } from './receivers.fixture.ts';
import { STEP_SECONDS, type World } from './world.fixture.ts';

/** A Signal K server aboard, with one to three receivers behind it. */
export interface SignalKServer {
  source: { kind: 'signalk' };
  receivers: readonly Receiver[];
  isPlugged(second: number): boolean;
  says(second: number, utc: Date): string[];
}

type Said = Partial<Record<keyof typeof SIGNALK_PATHS, unknown>>;

const deltaOf = (said: Said, source: string, utc: Date): string => {
  const values = Object.entries(said).map(([name, value]) => ({
    path: SIGNALK_PATHS[name as keyof typeof SIGNALK_PATHS],
    value,
  }));
  const update = { $source: source, timestamp: utc.toISOString(), values };
  return JSON.stringify({ context: 'vessels.self', updates: [update] });
};

/** One receiver, which the server may know as two sources: one for the place, one for the way. */
function receiverBehind(dice: Dice, index: number): Receiver {
  const health = lifeOf(dice);
  const see = seenBy(dice);
  const tellsMotion = dice.hits(0.8);
  const source = `usb${index}.GP`;
  const waySource = dice.hits(0.3) ? `usb${index}.II` : source;
  const phase = dice.whole(0, 3) * STEP_SECONDS;
  const isWayFirst = dice.hits(0.5);
  const saysNothingWithoutFix = dice.hits(0.5);
  const fixes = ({ at }: Motion, isPoor: boolean): Said => ({
    position: placeOnBus(at),
    method: 'GNSS Fix',
    hdop: isPoor ? 25 : 0.9,
    satellites: isPoor ? 4 : 10,
  });
  return {
    health,
    tellsMotion,
    says(second, own, utc) {
      const state = health(second);
      if (state === 'mute' || (second + phase) % 1 !== 0) return [];
      if (state === 'none')
        return saysNothingWithoutFix
          ? []
          : [deltaOf({ position: null, method: 'no GPS' }, source, utc)];
      const seen = see(own, state) ?? own;
      const place = deltaOf(fixes(seen, state === 'poor'), source, utc);
      if (!tellsMotion) return [place];
      const said = { sog: seen.knots * MPS_PER_KNOT, cog: toRadians(seen.courseTrue) };
      const way = deltaOf(said, waySource, utc);
      return isWayFirst ? [way, place] : [place, way];
    },
  };
}

export function serverAboard(dice: Dice, world: World): SignalKServer {
  const receivers = Array.from({ length: dice.whole(1, 3) }, (_, index) =>
    onBattery(world, receiverBehind(dice, index)),
  );
  return {
    source: { kind: 'signalk' },
    receivers,
    isPlugged: pluggedIn(dice),
    says: (second, utc) =>
      receivers.flatMap((receiver) => receiver.says(second, world.own(second), utc)),
  };
}

/** The chart's page in a browser aboard, with its position from the server. */
export function openPageAboard(server: SignalKServer) {
  let second = 0;
  let page: SocketEvents | null = null;
  /** A server tells each new client what it remembers. */
  const remembered = new Map<string, string>();
  const position = new BoatLocator({
    kind: 'signalk',
    source: new SignalKClient({
      server: { host: '10.0.0.5', port: 3000 },
      hostGates: true,
      secure: false,
      permission: async () => 'granted',
      openSocket(_url, events) {
        queueMicrotask(() => {
          if (server.isPlugged(second)) events.onOpen();
          else events.onClose();
        });
        return {
          send() {
            page = events;
            events.onMessage(
              JSON.stringify({ name: 'harbour', version: '2.0.0', self: 'vessels.self' }),
            );
            for (const delta of remembered.values()) events.onMessage(delta);
          },
          close() {
            page = null;
          },
        };
      },
    }),
    tuning: NMEA_FIX_QUALITY_TUNING,
    tickMs: NMEA_TICK_MS,
    inForce: steadySource(signalKVoice),
    launch: { kind: 'feed' },
  });
  const end = position.start({});
  return {
    position,
    speak(now: number, utc: Date): string[] {
      second = now;
      const said = server.says(now, utc);
      for (const delta of said) remembered.set(delta.replace(/"timestamp.*?Z"|[\d.]+/g, ''), delta);
      if (page && !server.isPlugged(now)) {
        const { onClose } = page;
        page = null;
        onClose();
      }
      for (const delta of said) page?.onMessage(delta);
      return [`${now} s`, ...said];
    },
    leave: end,
  };
}
