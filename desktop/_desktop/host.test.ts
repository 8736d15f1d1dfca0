// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import type { HostAction } from '../src/host-mode/commands/host-action.ts';
import { qrFor } from '../src/host-mode/hub-connect.ts';
import { type HostView, staticHostView } from '../src/host-mode/hub-host-view.ts';

const read = (path: string) => readFileSync(join(import.meta.dirname, path), 'utf8');
const PAGE = read('host.html');

const network = (requestId: string): HostView['serve'][number] => ({
  requestId,
  title: 'Serve on "Harbour"?',
  body: 'Anyone',
  lines: [],
  label: { prompt: 'Call it (optional)', value: 'Harbour', placeholder: 'e.g. Boat Wi-Fi' },
  serve: 'SERVE ON THIS NETWORK',
  decline: 'NOT THIS ONE',
});

/** The page beside an application that shows a view, which a test may replace. */
async function open(changes: Partial<HostView>, hasBridge = true) {
  document.body.innerHTML = PAGE.replace(/[\s\S]*<body>|<\/body>[\s\S]*/g, '');
  const first = staticHostView({
    supported: true,
    firewall: 'none',
    advertiser: 'avahi',
    words: 'linux',
  });
  const host = { view: { ...first, ...changes } as unknown, pressed: [] as HostAction[] };
  let changed = () => {};
  vi.resetModules();
  // On a slow machine the page of an earlier test would go on drawing here.
  vi.stubGlobal('setInterval', () => 0);
  Object.assign(globalThis, {
    zavoHost: hasBridge && {
      view: async () => ({ status: 'ok', value: host.view }),
      act: async (action: HostAction) => host.pressed.push(action),
      subscribe: (handler: () => void) => (changed = handler),
    },
  });
  await import('./host.ts');
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  await settle();
  const buttons = () => [...document.querySelectorAll('button')].filter((one) => !one.hidden);
  return {
    host,
    element: (id: string) => document.getElementById(id)!,
    async show(view: unknown) {
      host.view = view;
      changed();
      await settle();
    },
    labels: () => buttons().map((one) => one.textContent),
    press: (label: string) =>
      buttons()
        .find((one) => one.textContent === label)
        ?.click(),
  };
}

it('draws devices, requests and the code, and sends each press', async () => {
  const device = { deviceId: 'd1', name: 'Anna', connected: true, gps: 'can-pick' } as const;
  const url = 'https://site.test/join/#v=1';
  const page = await open({
    canTurnOff: true,
    approved: [{ id: 'n1', text: 'Boat Wi-Fi', forget: 'FORGET' }],
    connect: {
      open: true,
      code: {
        url,
        display: 'revealed',
        qr: qrFor(url),
        note: null,
        secondsLeft: 65,
        show: 'HIDE QR CODE',
      },
      pending: [{ requestId: 'r1', deviceName: 'Ben', digits: '000042', secondsLeft: 9 }],
      devices: [{ ...device, role: 'crew' }],
      captainCandidates: [{ deviceId: 'd1', name: 'Anna', note: 'ACCOUNT NOT VERIFIED' }],
    },
  });
  expect(page.element('countdown').textContent).toBe('Code ends in 1:05');
  expect(page.element('qr').querySelector('svg')?.getAttribute('aria-label')).toBe('Connect');
  expect(page.element('devices').textContent).toContain('CREW · CONNECTED · ACCOUNT NOT VERIFIED');
  expect(page.element('pending').textContent).toContain('000042');
  for (const label of page.labels()) page.press(label);
  expect(page.host.pressed).toEqual([
    { kind: 'turn-off' },
    { kind: 'show-qr', show: false },
    { kind: 'close-connect' },
    { kind: 'allow-request', requestId: 'r1' },
    { kind: 'deny-request', requestId: 'r1' },
    { kind: 'pick-gps', deviceId: 'd1' },
    { kind: 'make-captain', deviceId: 'd1' },
    { kind: 'remove-device', deviceId: 'd1' },
    { kind: 'forget-network', id: 'n1' },
  ]);

  const view = page.host.view as HostView;
  const code = { ...view.connect.code!, qr: null, note: 'No phone can use it.' };
  await page.show({ ...view, connect: { ...view.connect, code } });
  expect(page.element('countdown').textContent).toBe('');
});

it('keeps the name that is being typed until the question is another', async () => {
  const page = await open({ serve: [network('q1')] });
  const input = () => page.element('questions').querySelector('input')!;
  input().value = 'Aurora';
  const view = page.host.view as HostView;
  await page.show({ ...view, serve: [network('q0'), network('q1')] });
  await page.show({ ...view, serve: [network('q1')] });
  expect(input().value).toBe('Aurora');
  page.press('SERVE ON THIS NETWORK');
  expect(page.host.pressed).toEqual([
    { kind: 'serve', requestId: 'q1', answer: 'remember', label: 'Aurora' },
  ]);
  await page.show({ ...view, connect: {} });
  expect(input().value).toBe('Aurora');
  await page.show({ ...view, serve: [network('q2')] });
  expect(input().value).toBe('Harbour');
});

it('leaves each row in its place, so that a second press meets nobody else', async () => {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  const asking = (...ids: string[]) => ({
    open: false,
    code: null,
    devices: [],
    captainCandidates: [],
    pending: ids.map((id) => ({ requestId: id, deviceName: id, digits: '1', secondsLeft: 9 })),
  });
  const page = await open({ connect: asking('ann', 'ben', 'cat') });
  const rows = () =>
    [...page.element('pending').children].map(
      (row) => row.querySelector('strong')?.textContent ?? '',
    );
  const view = page.host.view as HostView;
  const after = async (seconds: number, ...ids: string[]) => {
    clock.mockReturnValue(seconds * 1000);
    await page.show({ ...view, connect: asking(...ids) });
    return rows();
  };
  expect(await after(1, 'ben', 'cat', 'stranger')).toEqual(['', 'ben', 'cat', 'stranger']);
  expect(await after(3, 'ben', 'cat')).toEqual(['', 'ben', 'cat', '']);
  expect(await after(7, 'ben', 'cat', 'dan')).toEqual(['dan', 'ben', 'cat']);
  expect(await after(8, 'dan', 'cat')).toEqual(['dan', '', 'cat']);
  expect(await after(17, 'dan', 'cat')).toEqual(['dan', '', 'cat']);
  expect(await after(18, 'dan', 'cat')).toEqual(['dan', 'cat']);
  clock.mockRestore();
});

it('says so when it can reach nobody', async () => {
  const page = await open({}, false);
  expect(page.element('banner-title').textContent).toBe("THIS WINDOW CAN'T REACH THE APP");
  expect(page.element('not-for-navigation').textContent).toContain('situational awareness only');
  expect(page.element('connect').hidden).toBe(true);
});

it('ships the licence that its QR encoder came with', () => {
  expect(read('host/uqr-licence.txt')).toBe(read('../../node_modules/uqr/LICENSE'));
});
