/*
 * The chart page is tested here with the real course and recording services behind it; only the
 * windows and, in the last test, the runtime are made up. Messages go in through the handlers with
 * a sender, page and window events are fired by hand, and what the page would receive is collected
 * as pairs of channel and payload. The services' own state then shows whether the page was
 * believed.
 */
import { beforeEach, expect, it } from 'vitest';
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { HOST_CHART_CHANNELS as CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { Emitter } from '../../shell/events.ts';
import type { PageEvents, Sender, ShellWindow, WindowEvents } from '../../shell/shell.ts';
import { HostChartPage } from './chart-page.ts';
import { HostCourse } from './commands/hub-course.ts';
import { HostRecording } from './commands/hub-recording.ts';
import type { HostRuntime } from './host-runtime.ts';

const NO_COURSE = { v: 1, kind: 'none' };

function chartWindow() {
  const pushed: [string, unknown][] = [];
  const push = (channel: string, payload: unknown) => void pushed.push([channel, payload]);
  const page = Object.assign(new Emitter<PageEvents>(), { push });
  const window = Object.assign(new Emitter<WindowEvents>(), { page });
  // The handlers tell pages apart by identity, so a second call makes a stranger even though it
  // looks the same.
  return { pushed, page, window, sender: { page, window } as unknown as Sender };
}

let course: HostCourse;
let recording: HostRecording;
let chart: HostChartPage;
let shown: ReturnType<typeof chartWindow>;
beforeEach(() => {
  course = new HostCourse();
  // Nothing is loaded from before and nothing is saved, so each test starts without a passage.
  recording = new HostRecording({ load: () => null, save: () => {} });
  chart = new HostChartPage(course, recording);
  shown = chartWindow();
  chart.follow(shown.window as unknown as ShellWindow);
});

// The course counts as restoring until a page both hears commands and has published, and again
// once that page has gone.
it('steers by the chart page while that hears, and by nobody once it is loaded anew', async () => {
  const { handlers } = chart;
  handlers[CHANNELS.hears](shown.sender, { kind: 'course', on: true });
  handlers[CHANNELS.course](shown.sender, NO_COURSE);
  // Not awaited yet: the promise settles only when the page answers under the id that was pushed.
  const asked = course.command({ kind: 'stop' });
  expect(shown.pushed).toEqual([[CHANNELS.courseCommand, { id: 'c1', command: { kind: 'stop' } }]]);
  const stranger = chartWindow().sender;
  // Had this refusal from another window been taken, the command would not end as done.
  handlers[CHANNELS.courseAnswer](stranger, { id: 'c1', ok: false });
  handlers[CHANNELS.courseAnswer](shown.sender, { id: 'c1', ok: true });
  expect(await asked).toBe('done');

  const moved = { address: '', mainFrame: true };
  // A move within the document keeps the page's listeners, so the course stays.
  shown.page.emit('navigation-starts', { ...moved, sameDocument: true });
  expect(course.restoring()).toBe(false);
  // Still unanswered when the page reloads; it must settle as unavailable rather than leave the
  // phone waiting.
  const late = course.command({ kind: 'stop' });
  shown.page.emit('navigation-starts', { ...moved, sameDocument: false });
  expect([await late, course.restoring()]).toEqual(['unavailable', true]);

  // The user leaves the chart's page, or it dies: phones no longer take its course for the boat's.
  for (const leave of [
    () => handlers[CHANNELS.hears](shown.sender, { kind: 'course', on: false }),
    () => shown.page.emit('gone', { reason: 'crashed' } as never),
  ]) {
    // The leave before has ended the hearing, so each round has to announce and publish again.
    handlers[CHANNELS.hears](shown.sender, { kind: 'course', on: true });
    handlers[CHANNELS.course](shown.sender, NO_COURSE);
    expect(course.restoring()).toBe(false);
    leave();
    expect(course.restoring()).toBe(true);
  }
});

// A reload keeps the recording going, while a closed window, another page or a sign-out makes it
// idle. The points already taken outlive these and come back with the same passage.
it('records for phones while there is a chart, and hands the passage to its own account only', () => {
  const { handlers } = chart;
  const passage = { id: 'a', startedAt: 1, endedAt: null, pauses: [] };
  const publish = (from = shown) => {
    handlers[CHANNELS.hears](from.sender, { kind: 'recording', on: true });
    handlers[CHANNELS.recording](from.sender, { v: 1, state: 'recording', passage });
  };
  // Gives the state, whether there is a passage, and the number of the last point.
  const told = () => {
    const { state, passageId, seq } = recording.state();
    return [state, passageId !== null, seq];
  };
  handlers[CHANNELS.account](shown.sender, 'ann');
  publish();
  // The only point sent in this test; every later 1 shows that it was kept.
  handlers[CHANNELS.track](shown.sender, { passageId: 'a', fromSeq: 1, points: [[1, 2, 3]] });
  const reload = { address: '', mainFrame: true, sameDocument: false };
  shown.page.emit('navigation-starts', reload);
  expect(told()).toEqual(['recording', true, 1]);
  // The reload has already ended the hearing, yet closing must still turn the recording idle.
  shown.window.emit('closed', undefined);
  expect(told()).toEqual(['idle', false, 0]);
  const next = chartWindow();
  chart.follow(next.window as unknown as ShellWindow);
  publish(next);
  // The new window sent no track, so the point comes from what was kept for the passage.
  expect(told()).toEqual(['recording', true, 1]);

  const as = (account: string | null) => {
    handlers[CHANNELS.account](next.sender, account);
    return told();
  };
  const [none, whole] = [
    ['idle', false, 0],
    ['recording', true, 1],
  ];
  // Another account sees nothing of the passage, and the owner's return brings it back without the
  // page publishing again.
  expect([as('ben'), as('ann')]).toEqual([none, whole]);
  expect(chart.owner).toBe('ann');

  // The user goes to another page, or signs out: nothing records until a chart is there again.
  handlers[CHANNELS.hears](next.sender, { kind: 'recording', on: false });
  expect(told()).toEqual(none);
  publish(next);
  expect(told()).toEqual(whole);
  // Signing out closes the chart's recording but leaves the owner as "ann". Her return is
  // therefore no change of owner, and nothing comes back until the page publishes.
  expect([as(null), as('ann')]).toEqual([none, none]);
  publish(next);
  expect(told()).toEqual(whole);
});

// The first half runs without a runtime, so look, account and kinds heard must be held by the page
// object until it is connected.
it('keeps what the chart said before phones were served', () => {
  const { handlers } = chart;
  const look = { theme: 'dusk', palette: 'standard' } as const;
  handlers[CHANNELS.look](shown.sender, look);
  handlers[CHANNELS.account](shown.sender, 'captain');
  // Comes from a window that isn't followed and must not replace the captain.
  handlers[CHANNELS.account](chartWindow().sender, 'stranger');
  for (const kind of ['recording', 'gps', 'asks'] as const)
    handlers[CHANNELS.hears](shown.sender, { kind, on: true });
  expect(handlers[CHANNELS.hosting](shown.sender)).toEqual(ok(false));

  let isHosting = false;
  let changed = () => {};
  let relay: ((message: never) => void) | null = null;
  const looks: unknown[] = [];
  chart.connect({
    setLook: (set: unknown) => looks.push(set),
    hosting: () => isHosting,
    asks: () => isHosting,
    onChange: (listener: () => void) => (changed = listener),
    // Keeps the sender while the relay runs and clears it on ending, so a null shows that the
    // relay was ended.
    relayToChart(send: (message: never) => void) {
      relay = send;
      return () => (relay = null);
    },
  } as unknown as HostRuntime);
  expect([looks, chart.account, relay]).toEqual([[look], 'captain', expect.any(Function)]);
  // From here the runtime reports hosting and a waiting question; the second call changes nothing
  // and must push nothing.
  isHosting = true;
  changed();
  changed();
  // The first false was pushed when the page began to hear questions, before there was a runtime.
  expect(shown.pushed).toEqual([
    [CHANNELS.asks, false],
    [CHANNELS.asks, true],
    [CHANNELS.hostingChanged, true],
  ]);
  // A closed chart leaves nobody to send positions to; who signed in there still is the captain.
  shown.window.emit('closed', undefined);
  expect([relay, chart.account]).toEqual([null, 'captain']);
  // The closed window's page is still the one followed, so its sign-out is taken.
  handlers[CHANNELS.account](shown.sender, null);
  expect(chart.account).toBe(null);
});
