import { beforeEach, expect, it } from 'vitest';
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { HOST_CHART_CHANNELS as CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { Emitter } from '../../shell/events.ts';
import type { PageEvents, Sender, ShellWindow, WindowEvents } from '../../shell/shell.ts';
import { HostChartPage } from './chart-page.ts';
import type { HostRuntime } from './host-runtime.ts';
import { HostCourse } from './hub-course.ts';
import { HostRecording } from './hub-recording.ts';

const NO_COURSE = { v: 1, kind: 'none' };

function chartWindow() {
  const pushed: [string, unknown][] = [];
  const push = (channel: string, payload: unknown) => void pushed.push([channel, payload]);
  const page = Object.assign(new Emitter<PageEvents>(), { push });
  const window = Object.assign(new Emitter<WindowEvents>(), { page });
  return { pushed, page, window, sender: { page, window } as unknown as Sender };
}

let course: HostCourse;
let chart: HostChartPage;
let shown: ReturnType<typeof chartWindow>;
beforeEach(() => {
  course = new HostCourse();
  chart = new HostChartPage(course, new HostRecording({ load: () => null, save: () => {} }));
  shown = chartWindow();
  chart.follow(shown.window as unknown as ShellWindow);
});

it('steers by the chart page while that hears, and by nobody once it is loaded anew', async () => {
  const { handlers } = chart;
  handlers[CHANNELS.hears](shown.sender, { kind: 'course', on: true });
  handlers[CHANNELS.course](shown.sender, NO_COURSE);
  const asked = course.command({ kind: 'stop' });
  expect(shown.pushed).toEqual([[CHANNELS.courseCommand, { id: 'c1', command: { kind: 'stop' } }]]);
  const stranger = chartWindow().sender;
  handlers[CHANNELS.courseAnswer](stranger, { id: 'c1', ok: false });
  handlers[CHANNELS.courseAnswer](shown.sender, { id: 'c1', ok: true });
  expect(await asked).toBe('done');

  const moved = { address: '', mainFrame: true };
  shown.page.emit('navigation-starts', { ...moved, sameDocument: true });
  expect(course.restoring()).toBe(false);
  const late = course.command({ kind: 'stop' });
  shown.page.emit('navigation-starts', { ...moved, sameDocument: false });
  expect([await late, course.restoring()]).toEqual(['unavailable', true]);
});

it('keeps what the chart said before phones were served', () => {
  const { handlers } = chart;
  const look = { theme: 'dusk', palette: 'standard' } as const;
  handlers[CHANNELS.look](shown.sender, look);
  handlers[CHANNELS.account](shown.sender, 'captain');
  handlers[CHANNELS.account](chartWindow().sender, 'stranger');
  for (const kind of ['recording', 'gps'] as const)
    handlers[CHANNELS.hears](shown.sender, { kind, on: true });
  expect(handlers[CHANNELS.hosting](shown.sender)).toEqual(ok(false));

  let isHosting = false;
  let changed = () => {};
  let relay: ((message: never) => void) | null = null;
  const looks: unknown[] = [];
  chart.connect({
    setLook: (set: unknown) => looks.push(set),
    hosting: () => isHosting,
    onChange: (listener: () => void) => (changed = listener),
    relayToChart(send: (message: never) => void) {
      relay = send;
      return () => (relay = null);
    },
  } as unknown as HostRuntime);
  expect([looks, chart.account, relay]).toEqual([[look], 'captain', expect.any(Function)]);
  isHosting = true;
  changed();
  changed();
  expect(shown.pushed).toEqual([[CHANNELS.hostingChanged, true]]);
  // A closed chart leaves nobody to send positions to; who signed in there still is the captain.
  shown.window.emit('closed', undefined);
  expect([relay, chart.account]).toEqual([null, 'captain']);
  handlers[CHANNELS.account](shown.sender, null);
  expect(chart.account).toBe(null);
});
