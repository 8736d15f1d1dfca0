/*
 * Drives the desktop feed source through a fake bridge and compares the states it reports with
 * what it was told. Statuses and sentences are pushed in by hand, the clock is a plain number, and
 * the NMEA 2000 reader is a stub, so the order of events is exactly that of each test. Every read
 * of the reported states also clears them, so each expectation covers only what came since the one
 * before. Answers of the bridge and the loading of the reader are asynchronous and need a settle
 * before they are checked.
 */
import { describe, expect, it, vi } from 'vitest';
import type { BridgeResult, NmeaEvent } from '../../../desktop-bridge/desktop-bridge.ts';
import { PENDING } from '../../../instruments/position-fix/fix-sample.ts';
import type { PositionState } from '../../../instruments/position-fix/position-state.ts';
import { createValueStore } from '../../../lib/value-store.ts';
import { DesktopFeedSource } from './desktop-feed-source.ts';
import { feedInForce } from './source-in-force.ts';

/**
 * A valid sentence with position, speed and course. Tests derive others from it by replacing
 * fields: the status A becomes V for void, and the final mode A becomes S for simulator.
 */
const RMC = '$GPRMC,080000,A,5400.000,N,01000.000,E,5.0,90.0,010627,,,A';
const N2K = '09F80103#0000000000000000';
const CONNECTING = { kind: 'connecting', attempt: 1 };
const OPEN = { kind: 'open', since: 0 };
const QUIET = { ...OPEN, quietSince: 5 };
const CLOSED = { kind: 'closed', reason: 'reset', retryInMs: 5000 };

/**
 * An open status that names its instrument; the id is what tells one instrument from another.
 */
const chosen = (id: string) => ({ ...OPEN, source: { id, label: id } });

/** A feed source over a bridge that the test speaks for. */
function feed(answer: BridgeResult | Error = { status: 'ok', value: CONNECTING }) {
  const subscribers = new Set<(event: NmeaEvent) => void>();
  const clock = { now: 0 };
  const bridge = {
    start: vi.fn(async () => {
      if (answer instanceof Error) throw answer;
      return answer;
    }),
    stop: vi.fn(async () => answer as BridgeResult),
    subscribe(handler: (event: NmeaEvent) => void) {
      subscribers.add(handler);
      return () => subscribers.delete(handler);
    },
  };
  // The stub never completes a fix: it answers that more is pending, and only its calls are
  // examined.
  const reader = { accept: vi.fn(() => PENDING), reset: vi.fn(), lastCycle: null };
  const loadN2k = vi.fn(async () => ({ createOwnShipReader: () => reader as never }));
  const logFailure = vi.fn();
  const inForce = createValueStore(
    feedInForce({ chosen: null, isAutomatic: true, status: answer }),
  );
  const now = () => clock.now;
  const source = new DesktopFeedSource({ bridge, inForce, loadN2k, logFailure, now });
  const states: PositionState[] = [];
  // Goes over a copy of the set, so that a handler may unsubscribe while the event is being
  // delivered.
  const push = (event: NmeaEvent) => {
    for (const handler of [...subscribers]) handler(event);
  };
  return {
    source,
    bridge,
    reader,
    loadN2k,
    logFailure,
    clock,
    subscribers,
    start: () => source.start((state) => states.push(state)),
    hear: (...lines: string[]) => push({ kind: 'lines', lines }),
    tell(status: unknown) {
      // The store is set before the event is sent, so that the source finds the new status in
      // force when it handles the event. The former id is passed along to the new value.
      inForce.set(feedInForce({ chosen: null, isAutomatic: true, status }, inForce.get().id));
      push({ kind: 'status', status });
    },
    /** The kinds reported since the last call, with what is said beside them. */
    said: () =>
      states.splice(0).map((state) => {
        const more = 'cause' in state ? state.cause : 'said' in state ? state.said : undefined;
        return more ? `${state.kind} ${more}` : state.kind;
      }),
  };
}

/**
 * A timer runs after the promise callbacks already queued, so the answers of the mocks have
 * arrived by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

describe('the state of the feed', () => {
  // A string is heard as a sentence and an object is told as a status. Fewer states than events
  // means that some change nothing: quiet behind a fix reports neither waiting nor, on reopening,
  // acquiring.
  it.each<{ feedIs: string; told: (object | string)[]; said: string[] }>([
    { feedIs: 'connecting first', told: [CONNECTING], said: ['acquiring'] },
    { feedIs: 'connecting again', told: [{ ...CONNECTING, attempt: 2 }], said: ['waiting'] },
    {
      feedIs: 'connecting after trouble',
      told: [QUIET, CONNECTING, OPEN, CONNECTING],
      said: ['waiting', 'waiting', 'acquiring', 'acquiring'],
    },
    { feedIs: 'open and quiet', told: [QUIET], said: ['waiting'] },
    { feedIs: 'quiet behind a fix', told: [OPEN, RMC, QUIET, OPEN], said: ['acquiring', 'fixed'] },
    {
      feedIs: 'blocked',
      told: [{ ...QUIET, silence: { kind: 'firewallNoRule', networks: ['private'] } }],
      said: ['waiting windowsFirewall'],
    },
    {
      feedIs: 'perhaps blocked',
      told: [{ ...QUIET, silence: { kind: 'firewallManaged' } }],
      said: ['waiting'],
    },
    {
      feedIs: 'closed for now',
      told: [RMC, CLOSED, OPEN],
      said: ['fixed', 'waiting', 'acquiring'],
    },
    { feedIs: 'closed for good', told: [{ ...CLOSED, retryInMs: null }], said: ['unavailable'] },
    { feedIs: 'off', told: [{ kind: 'off' }], said: ['idle'] },
    { feedIs: 'unheard of', told: [{ kind: 'new' }, { kind: 'connecting' }], said: ['waiting'] },
    {
      feedIs: 'a simulator',
      told: [RMC.replace(',,,A', ',,,S'), RMC.replace(',A,', ',V,')],
      said: ['unavailable simulated', 'unavailable none'],
    },
  ])('that is $feedIs is told', ({ told, said }) => {
    const { start, hear, tell, said: heard } = feed();
    start();
    // Acquiring is reported at once, before the bridge has answered the start.
    expect(heard()).toEqual(['acquiring']);
    for (const one of told) {
      if (typeof one === 'string') hear(one);
      else tell(one);
    }
    expect(heard()).toEqual(said);
  });

  it.each([
    { answer: { status: 'ok', value: QUIET } as const, said: 'waiting' },
    { answer: { status: 'error', code: 'x', message: 'y' } as const, said: 'unavailable' },
    { answer: new Error('no core'), said: 'unavailable' },
  ])('is $said when the start is answered so', async ({ answer, said }) => {
    const { start, hear, said: heard } = feed(answer);
    start();
    await settle();
    // A sentence still gives a fix after a failed start, so the subscription must outlive the
    // failure.
    hear(RMC);
    expect(heard()).toEqual(['acquiring', said, 'fixed']);
  });
});

it('starts once, and reports nothing after its end', async () => {
  const { source, bridge, start, hear, said, subscribers } = feed({ status: 'ok', value: QUIET });
  start();
  start();
  expect(bridge.start).toHaveBeenCalledTimes(1);
  // Stopped while the start is still unanswered: the quiet status that arrives during the settle
  // would otherwise be reported as waiting.
  source.stop();
  await settle();
  hear(RMC);
  expect(said()).toEqual(['acquiring']);
  expect([bridge.stop.mock.calls.length, subscribers.size]).toEqual([1, 0]);
});

it('puts no fix together from two instruments, nor from before a lost connection', () => {
  const { start, hear, tell, said } = feed();
  // Longitude and its hemisphere become empty while the later fields keep their places, so this
  // sentence cannot give a position by itself. The GGA sentence has the same time and could supply
  // one.
  const half = RMC.replace('01000.000,E', ',');
  const GGA = '$GPGGA,080000,5500.000,N,01100.000,E,1,08,0.9,12.0,M,40.0,M,,';
  start();
  tell(chosen('usb'));
  hear(GGA, half);
  // The same instrument named again is no change, so no third acquiring is expected.
  tell(chosen('usb'));
  hear(half);
  expect(said()).toEqual(['acquiring', 'acquiring', 'fixed', 'fixed']);
  hear(GGA);
  // The new id must drop the GGA sentence heard from the first instrument; otherwise the half from
  // the second would be completed with it.
  tell(chosen('tcp'));
  hear(half, RMC.replace(',A,', ',V,'));
  // The last fix stands until the new instrument has one.
  expect(said()).toEqual([]);
  hear(GGA);
  tell(CLOSED);
  hear(half);
  expect(said()).toEqual(['waiting']);
});

it('loads the reader of NMEA 2000 traffic when there is some, and again after a failure', async () => {
  const { start, hear, tell, said, reader, loadN2k, logFailure, clock } = feed();
  loadN2k.mockRejectedValueOnce(new Error('offline'));
  start();
  await settle();
  said();
  // Two frames in one event start a single load, which fails.
  hear(N2K, N2K);
  await settle();
  expect(said()).toEqual(['unavailable']);
  expect(logFailure).toHaveBeenCalledTimes(1);
  // The failure came at 0, so 4999 ms is still too soon to try again and 5000 ms is enough.
  clock.now = 4999;
  hear(N2K);
  expect(loadN2k).toHaveBeenCalledTimes(1);
  clock.now = 5000;
  hear(N2K);
  await settle();
  // The frame that set off the second load is not handed on; the reader gets only frames heard
  // once it is there.
  expect(reader.accept).not.toHaveBeenCalled();
  hear(N2K, RMC);
  // The RMC sentence of the same event goes past this reader.
  expect(reader.accept.mock.calls).toEqual([[N2K]]);
  tell(CLOSED);
  expect(reader.reset).toHaveBeenCalledTimes(1);
});
