/*
 * Feeds literal values to the readers of endpoints, devices, sources and stored modes and compares
 * what comes back. The tables fix the order of the checks as well as their outcome, because a
 * value that breaks several rules reports only the first. Later tests cover the comparison of
 * sources and how picks change a mode. The platform is passed in as a word, so results don't
 * depend on the system that runs them.
 */
import { expect, it } from 'vitest';
import { readModeChange, readPick, readStoredMode, withPick } from './instrument-mode.ts';
import { type Platform, readDevice } from './nmea-device.ts';
import { readEndpoint } from './nmea-endpoint.ts';
import { readSource, readStoredSource, sameSource } from './nmea-source.ts';

it.each([
  [' boat.local ', 10_110, null],
  ['[fe80::1]', '10110', null],
  ['::1', 10_110, null],
  ['', 10_110, 'emptyHost'],
  ['x'.repeat(254), 10_110, 'hostTooLong'],
  ['http://me@boat', 10_110, 'hostHasCredentials'],
  ['tcp://boat', 10_110, 'hostLooksLikeUrl'],
  ['boat:10110', 10_110, 'hostLooksLikeUrl'],
  ['192.168.50.10:10110', 10_110, 'hostLooksLikeUrl'],
  ['[fd00::1]:10110', 10_110, 'hostLooksLikeUrl'],
  ['fd00::1', 10_110, null],
  ['the boat', 10_110, 'hostHasIllegalCharacters'],
  ['boat/nmea', 10_110, 'hostHasIllegalCharacters'],
  ['boat', undefined, 'portNotAnInteger'],
  ['boat', 10_110.5, 'portNotAnInteger'],
  ['boat', 0, 'portOutOfRange'],
  ['boat', 65_536, 'portOutOfRange'],
])('host "%s" port %s: %s', (host, port, reason) => {
  expect(readEndpoint({ host, port })).toEqual(
    reason
      ? { ok: false, reason }
      : { ok: true, endpoint: { host: host.trim(), port: Number(port) } },
  );
});

// `usb..if00` would fit the by-id shape, which allows dots, so only the separate check for `..`
// stops it. A blank fails the character check before the shape is tried, whereas `;` gets as far
// as the shape.
it.each<[Platform, string, string | null]>([
  ['linux', '/dev/ttyUSB0', null],
  ['linux', '/dev/serial/by-id/usb-FTDI_FT232R-if00', null],
  ['linux', '/dev/serial/by-id/usb..if00', 'pathTraverses'],
  ['linux', '/dev/ttyS0', 'pathNotADevice'],
  ['linux', '/dev/ttyUSB0;reboot', 'pathNotADevice'],
  ['linux', '/dev/ttyUSB0 -F', 'pathHasIllegalCharacters'],
  ['linux', '', 'emptyPath'],
  ['darwin', '/dev/cu.usbserial-1', null],
  ['darwin', '/dev/tty.usbserial-1', 'pathNotADevice'],
  ['win32', 'COM3', null],
  ['win32', '\\\\.\\COM12', null],
  ['win32', 'COM1234', 'pathNotADevice'],
  ['win32', 'com3', 'pathNotADevice'],
  ['other', '/dev/ttyUSB0', 'pathNotADevice'],
])('on %s the device "%s": %s', (platform, path, reason) => {
  // No speed is given, so 4800 is the default being filled in.
  expect(readDevice({ path }, platform)).toEqual(
    reason ? { ok: false, reason } : { ok: true, device: { path, baud: 4800 } },
  );
});

const boat = { host: '192.168.1.20', port: 10_110 };

it.each([
  [
    { kind: 'tcp', ...boat, format: 'nmea0183', x: 1 },
    { kind: 'tcp', ...boat },
  ],
  [{ kind: 'tcp', host: '', format: 'morse' }, 'unknownFormat'],
  [
    { kind: 'udp', ...boat, format: 'ydraw' },
    { kind: 'udp', ...boat, format: 'ydraw' },
  ],
  [{ kind: 'udp', ...boat, host: '172.32.0.1' }, 'hostNotLanAddress'],
  [{ kind: 'udp', ...boat, host: 'boat.local' }, 'hostNotLanAddress'],
  [
    { kind: 'signalk', ...boat, format: 'morse' },
    { kind: 'signalk', ...boat },
  ],
  [{ kind: 'serial', path: '/dev/ttyACM1', baud: 4801 }, 'baudNotOffered'],
  [
    { kind: 'can', interface: ' can0 ' },
    { kind: 'can', interface: 'can0' },
  ],
  [{ kind: 'can', interface: '-details' }, 'interfaceNameInvalid'],
  [{ kind: 'can', interface: '..' }, 'interfaceNameInvalid'],
  [{ kind: 'can' }, 'emptyInterface'],
  [{ ...boat }, 'unknownKind'],
])('reads the source %j', (value, expected) => {
  const read = readSource(value, 'linux');
  expect(read.ok ? read.source : read.reason).toEqual(expected);
});

it('offers CAN on Linux only, and takes stored sources of the first versions', () => {
  // The interface is missing too, but whether the kind is offered is checked before emptiness.
  expect(readSource({ kind: 'can' }, 'darwin')).toEqual({ ok: false, reason: 'kindNotOffered' });
  // `boat` has no `kind`; `readSource` alone refuses that as `unknownKind`, while the stored
  // reader fills in `tcp`.
  expect(readStoredSource(JSON.stringify(boat), 'linux')).toEqual({ kind: 'tcp', ...boat });
  expect(readStoredSource('{"kind":"can","interface":"can0"}', 'win32')).toBeNull();
  expect(readStoredSource('{', 'linux')).toBeNull();
});

it('tells sources apart by what is read', () => {
  const tcp = { kind: 'tcp', ...boat } as const;
  expect(sameSource(null, null)).toBe(true);
  expect(sameSource(tcp, { ...tcp })).toBe(true);
  // The members of both sources are compared, so a format that only one of them states makes them
  // differ.
  expect(sameSource(tcp, { ...tcp, format: 'ydraw' })).toBe(false);
  expect(sameSource(tcp, { ...tcp, kind: 'udp' })).toBe(false);
  expect(sameSource(tcp, null)).toBe(false);
});

it('reads the stored mode entry by entry', () => {
  const source = { kind: 'tcp', ...boat };
  const remembered = [
    { id: 'tcp:a', label: 'x'.repeat(200), source },
    { id: 'tcp:gone', label: 'not picked', source },
    { id: 'udp:b', label: 'no address', source: { kind: 'udp', host: 'b' } },
  ];
  const stored = {
    mode: 'ask',
    picked: ['tcp:a', 'serial:/dev/ttyUSB0', 7, 'tcp:a', 'udp:b'],
    excluded: ['serial:/dev/ttyUSB0', 'can: 0'],
    remembered,
  };
  // `udp:b` stays picked although its source has no port and is forgotten. `can: 0` goes because
  // no blank may follow the colon.
  expect(readStoredMode(JSON.stringify(stored), true, 'linux')).toEqual({
    mode: 'automatic',
    picked: ['tcp:a', 'udp:b'],
    excluded: ['serial:/dev/ttyUSB0'],
    remembered: [{ id: 'tcp:a', label: 'x'.repeat(160), source }],
  });
  // An unknown mode discards the whole record, and the default then depends on whether a source
  // was saved.
  expect(readStoredMode('{"mode":"maybe"}', true, 'linux').mode).toBe('pinned');
  expect(readStoredMode(null, false, 'linux').mode).toBe('automatic');
});

it('takes only known modes and network sources from a page', () => {
  // `ask` is translated only when read from the file, not from a page.
  expect(readModeChange({ mode: 'ask' })).toBeNull();
  expect(readModeChange({ mode: 'off', excluded: 'all' })).toEqual({ mode: 'off', excluded: [] });
  expect(readPick({ id: 'udp:b', picked: false })).toEqual({ id: 'udp:b', picked: false });
  expect(readPick({ id: 'udp:b', picked: 'true' })).toBeNull();
  expect(readPick({ id: 'serial:b', picked: true })).toBeNull();
});

it('keeps the latest 64 picks, each with its source while it is known', () => {
  const source = { kind: 'tcp', ...boat } as const;
  const ids = Array.from({ length: 64 }, (_, index) => `tcp:${index}`);
  const mode = readStoredMode(JSON.stringify({ mode: 'off', picked: ids }), false, 'linux');
  const again = withPick(mode, { id: 'tcp:0', picked: true }, { label: 'GPS', source });
  // Picking `tcp:0` again moves it to the end, so the count stays at 64 and nothing drops out.
  expect(again.picked).toEqual([...ids.slice(1), 'tcp:0']);
  expect(again.remembered).toEqual([{ id: 'tcp:0', label: 'GPS', source }]);
  // A 65th pick pushes out the oldest, now `tcp:1`.
  expect(withPick(again, { id: 'tcp:new', picked: true }, null).picked).toEqual([
    ...ids.slice(2),
    'tcp:0',
    'tcp:new',
  ]);
  expect(withPick(again, { id: 'tcp:0', picked: false }, null).remembered).toEqual([]);
});
