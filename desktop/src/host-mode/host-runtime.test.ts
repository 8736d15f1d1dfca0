import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import jsQR from 'jsqr';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostGpsRelay } from '../../../src/desktop-bridge/host-gps.ts';
import { Emitter } from '../../shell/events.ts';
import type { PowerEvents } from '../../shell/shell.ts';
import { asHostAction } from './commands/host-action.ts';
import { HostCourse } from './commands/hub-course.ts';
import { HostRecording } from './commands/hub-recording.ts';
import { HostRuntime } from './host-runtime.ts';
import { NO_STORAGE, openHostStores } from './host-stores.ts';
import { composeHost } from './hub-host.ts';
import { type HostViewInputs, hostView, staticHostView } from './hub-host-view.ts';
import { type FileIo, hostFileIo } from './hub-secure-store.ts';
import { passIssuer, testPhone } from './phone.fixture.ts';
import type { HostPositionFeed } from './position/hub-device-gps.ts';

const OWNER = '11111111-2222-4333-8444-555555555555';
const MECHANISM = {
  supported: true,
  advertiser: 'avahi',
  firewall: 'none',
  words: 'linux',
} as const;
const folder = mkdtempSync(join(tmpdir(), 'host-runtime-'));

let now: number;
let done: string[];
let isDiskFull: boolean;
let log: string[];
let runtime: HostRuntime;
let served: HostPositionFeed;
let power: Emitter<PowerEvents>;
beforeEach(() => {
  now = Date.now();
  done = [];
  log = [];
  isDiskFull = false;
  power = new Emitter();
  runtime = start();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await runtime.close();
  rmSync(folder, { recursive: true, force: true });
});

const io: FileIo = {
  ...hostFileIo,
  write(path, bytes) {
    if (isDiskFull) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
    hostFileIo.write(path, bytes);
  },
};

/** A Host on a computer that is on no network. */
const start = (): HostRuntime =>
  new HostRuntime({
    mechanism: MECHANISM,
    joinOrigin: 'https://site.test',
    now: () => now,
    formatDate: () => '3 Mar',
    power: Object.assign(power, {
      keepAwake() {
        done.push('awake');
        return () => void done.push('may sleep');
      },
    }),
    holdFeed: () => void done.push('hold'),
    releaseFeed: () => void done.push('release'),
    setFixTap: (tap) => void done.push(tap ? 'tap' : 'no tap'),
    compose: (feed) => {
      served = feed;
      return composeHost({
        platform: {
          advertiser: {
            advertise: async () => {},
            withdraw: async () => {},
            onGone: () => () => {},
          },
          watch: {
            readEveryTick: false,
            addresses: () => [],
            read: async () => [],
            routerMac: async () => null,
          },
          firewall: null,
          close: () => {},
        },
        stores: openHostStores(folder, { storage: NO_STORAGE, io }),
        feed,
        course: new HostCourse(),
        recording: new HostRecording({ load: () => null, save: () => {} }),
        jwks: { keys: [passIssuer.jwk] },
        hostAccount: () => OWNER,
        owner: () => OWNER,
        hubVersion: '1.2.3',
        now: () => now,
        randomBytes,
        log: (line) => log.push(line),
      });
    },
  });

const codeView = () => runtime.view().connect.code;

function pair(account?: string) {
  const { pairing, identity } = runtime.host;
  const { hubId, pin } = identity();
  const phone = testPhone(account);
  const proof = phone.proof(hubId, pin, pairing.challenge().challenge);
  const { code } = pairing.openCode();
  const body = { code, deviceName: 'Anna', pass: phone.pass(now), proof };
  const paired = pairing.pairWithCode(body, '');
  if (!paired.ok) throw new Error(paired.fail.error);
  return paired.value;
}

it('opens a code only while it is on, and ends all that hangs on that when it goes off', async () => {
  await runtime.perform({ kind: 'open-connect' });
  expect(runtime.view()).toMatchObject({ connect: { open: false }, canTurnOff: false });
  await runtime.perform({ kind: 'turn-on' });
  await runtime.perform({ kind: 'open-connect' });
  expect(runtime.view().banner).toMatchObject({ tone: 'caution', title: 'NO APPROVED NETWORK' });
  // Before the chart has said how it looks, it might be night.
  expect(codeView()).toMatchObject({ display: 'hidden', qr: null, secondsLeft: 600 });
  await runtime.perform({ kind: 'show-qr', show: true });
  expect(codeView()).toMatchObject({ display: 'revealed', show: 'HIDE QR CODE' });
  runtime.setLook({ theme: 'day', palette: 'standard' });
  expect(codeView()).toMatchObject({ display: 'standing', show: null });
  runtime.setLook({ theme: 'day', palette: 'rednight' });
  expect(codeView()).toMatchObject({ display: 'revealed' });
  await runtime.perform({ kind: 'turn-off' });
  expect(done).toEqual(['hold', 'tap', 'awake', 'no tap', 'release', 'may sleep']);
  await runtime.perform({ kind: 'turn-on' });
  expect(codeView()).toBe(null);
  await runtime.perform({ kind: 'open-connect' });
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 600_000);
  expect(runtime.view().connect).toMatchObject({ open: false, code: null });
});

it('has neither a code nor a phone that asks outlast a sleep, in which their time stood still', async () => {
  await runtime.perform({ kind: 'turn-on' });
  await runtime.perform({ kind: 'open-connect' });
  const { pairing, identity } = runtime.host;
  const { hubId, pin } = identity();
  const ask = () => {
    const phone = testPhone();
    const proof = phone.proof(hubId, pin, pairing.challenge().challenge);
    const said = { deviceName: 'Anna', pass: phone.pass(now), proof };
    const asked = pairing.request({ ...said, clientCommit: phone.commitment }, 'a');
    const requestId = asked.ok ? asked.value.requestId : '';
    pairing.reveal(requestId, { clientNonce: phone.clientNonce }, 'a');
    return requestId;
  };
  const [allowed, waiting] = [ask(), ask()];
  await runtime.perform({ kind: 'allow-request', requestId: allowed });
  expect(runtime.view().connect).toMatchObject({ open: true, pending: [{ requestId: waiting }] });
  power.emit('resume', undefined);
  expect(runtime.view().connect).toMatchObject({ open: false, code: null, pending: [] });
  expect(pairing.poll(waiting)).toMatchObject({ fail: { error: 'request_expired' } });
  expect(pairing.poll(allowed)).toMatchObject({ value: { state: 'approved' } });
});

it('draws a code that a camera reads, with the address at which phones look first', async () => {
  const identity = runtime.host.identity();
  const inputs: Omit<HostViewInputs, 'state'> = {
    mechanism: MECHANISM,
    joinOrigin: 'https://site.test',
    identity,
    protection: 'os',
    hasUnsaved: false,
    requests: [],
    approvals: [],
    pending: [],
    devices: [],
    captainCandidates: [],
    connected: new Set<string>(),
    picked: null,
    crewMaySave: true,
    code: { code: 'K'.repeat(20), secondsLeft: 1 },
    isQrRevealed: false,
    look: { theme: 'day', palette: 'standard' },
    formatDate: String,
  };
  const view = (...addresses: string[]) =>
    hostView({
      ...inputs,
      state: { phase: 'serving', addresses, port: 7347, advertising: 'on' },
    });
  const { banner, connect } = view('10.0.0.5', 'fd00::5');
  expect(banner).toMatchObject({ tone: 'live', body: 'On 10.0.0.5, fd00::5, port 7347.' });
  const { hubId, pin } = identity;
  const link = `https://site.test/join/#v=1&h=${hubId}&k=${'K'.repeat(20)}&f=${pin}`;
  expect(read(connect.code?.qr)).toBe(`${link}&a=10.0.0.5:7347`);
  const note = expect.stringContaining('IPv6');
  expect(view('fd00::5').connect.code).toMatchObject({ url: link, qr: null, note });
});

/** As a camera sees it, four pixels a module. */
function read(qr: { size: number; dark: readonly (readonly boolean[])[] } | null = null) {
  const side = ((qr?.size ?? 0) + 8) * 4;
  const pixels = new Uint8ClampedArray(side * side * 4);
  for (let at = 0; at < side * side; at++) {
    const [x, y] = [at % side, Math.floor(at / side)].map((pixel) => Math.floor(pixel / 4) - 4);
    const shade = qr?.dark[y!]?.[x!] ? 0 : 255;
    pixels.set([shade, shade, shade, 255], at * 4);
  }
  return jsQR(pixels, side, side)?.data;
}

it('shares the position of a picked phone with the chart, until the phone is removed', async () => {
  await runtime.perform({ kind: 'turn-on' });
  const { deviceId } = pair();
  const relayed: HostGpsRelay[] = [];
  const end = runtime.relayToChart((relay) => relayed.push(relay));
  await runtime.perform({ kind: 'pick-gps', deviceId });
  expect(runtime.view().gps?.line).toContain('Anna GPS: waiting');
  expect(relayed.at(-1)).toEqual({ serving: false });
  const fix = {
    latitude: 42,
    longitude: -71,
    speedOverGround: null,
    courseOverGroundTrue: Math.PI,
  };
  const radius = { accuracyM: null, accuracyBasis: 'ios-unstated', reportedRadiusM: 12 } as const;
  expect(served.accept(deviceId, { ...fix, ...radius })).toBe('accepted');
  expect(relayed.at(-1)).toMatchObject({
    serving: true,
    fix: { label: 'Anna GPS', tier: 'degraded', courseDegreesTrue: 180, reportedRadiusM: 12 },
  });
  await runtime.perform({ kind: 'remove-device', deviceId });
  expect(runtime.view().gps).toBe(null);
  expect(relayed.at(-1)).toEqual({ serving: false });
  end();
});

it('is the same Host after a restart, with the same phones', async () => {
  const { token, deviceId } = pair(OWNER);
  await runtime.perform({ kind: 'pick-gps', deviceId });
  const identity = runtime.host.identity();
  await runtime.close();
  runtime = start();
  expect(runtime.host.identity()).toEqual(identity);
  expect(runtime.host.pairing.authenticate(token)).toMatchObject({ role: 'captain' });
  expect(runtime.view()).toMatchObject({
    protectionNote: expect.stringContaining('no keychain'),
    connect: { devices: [{ name: 'Anna', role: 'captain', connected: false, gps: 'picked' }] },
  });
});

it('serves from a disk that takes nothing more', async () => {
  rmSync(folder, { recursive: true, force: true });
  isDiskFull = true;
  await runtime.close();
  runtime = start();
  const { token } = pair(OWNER);
  expect(runtime.host.pairing.authenticate(token)).toMatchObject({ name: 'Anna' });
  expect(runtime.view().hostName).toContain('DUDAriva Host');
  expect(log).toContain('identity.bin could not be saved: ENOSPC: no space left');
});

it('says that a phone removed on a full disk isn’t gone for good, and forgets it when there is room', async () => {
  const { deviceId, token } = pair();
  isDiskFull = true;
  await runtime.perform({ kind: 'remove-device', deviceId });
  expect(runtime.view().unsavedNote).toContain('a phone that you removed can read the boat again');
  isDiskFull = false;
  await runtime.close();
  runtime = start();
  expect(runtime.host.pairing.authenticate(token)).toBe(null);
  expect(runtime.view().unsavedNote).toBe(null);
});

it.each<[unknown, unknown]>([
  [{ kind: 'turn-on', more: 1 }, { kind: 'turn-on' }],
  [
    { kind: 'serve', requestId: 'a', answer: 'remember', label: 'x'.repeat(70) },
    { kind: 'serve', requestId: 'a', answer: 'remember', label: 'x'.repeat(64) },
  ],
  [{ kind: 'serve', requestId: 'a', answer: 'maybe', label: '' }, null],
  [{ kind: 'serve', requestId: 'a', answer: 'no' }, null],
  [{ kind: 'remove-device', deviceId: 'x'.repeat(65) }, null],
  [{ kind: 'forget-network', id: '../x' }, null],
  [{ kind: 'show-qr', show: 1 }, null],
  [{ kind: 'sink' }, null],
  [null, null],
])('reads the press %j as %j', (sent, action) => {
  expect(asHostAction(sent)).toEqual(action);
});

it('says where Host Mode can’t be had', () => {
  const words = "Host Mode isn't available on this computer yet.";
  const missing = { supported: false, why: 'unsupported-os', words: 'unknown' } as const;
  expect(staticHostView(missing)).toMatchObject({ unavailable: words, banner: { body: words } });
  expect(staticHostView(MECHANISM)).toMatchObject({ unavailable: null, banner: { action: null } });
});
