import { expect, it } from 'vitest';
import { type DBusMessage, decodeMessage, encodeMessage, MESSAGE_TYPE } from './dbus-message.ts';
import { Reader, splitSignature, Writer } from './dbus-values.ts';
import { type BusStream, DBusConnection, systemBusPath } from './hub-dbus.ts';

it.each<[string, unknown, string?]>([
  ['ai', [1, 2], '080000000100000002000000'],
  ['ax', [1n], '08000000000000000100000000000000'],
  ['s', 'Ä', '02000000c38400'],
  ['(yv)', [8, { sig: 'g', value: 'a{sv}' }]],
  ['a{sv}', [['Ssid', { sig: 'ay', value: new Uint8Array([1, 2]) }]]],
  ['(bnqiutd)', [true, -2, 3, -4, 5, 6n, 0.5]],
  ['as', ['x'.repeat(200), 'y'.repeat(700)]],
])('writes and reads "%s"', (type, value, hex) => {
  const writer = new Writer();
  writer.value(type, value);
  if (hex) expect(writer.bytes().toString('hex')).toBe(hex);
  expect(new Reader(writer.bytes()).value(type)).toEqual(value);
});

it('refuses values and types that are none', () => {
  const wrong: [string, unknown][] = [
    ['s', 'a\0b'],
    ['b', 1],
    ['y', 256],
    ['u', 1.5],
    ['g', 's'.repeat(256)],
    ['ai', 5],
  ];
  for (const [type, value] of wrong) {
    expect(() => new Writer().value(type, value), type).toThrow();
  }
  for (const type of ['()', 'a', '(s', 'z']) expect(() => splitSignature(type), type).toThrow();
  expect(() => new Reader(Buffer.from('ff00000061', 'hex')).value('s')).toThrow('truncated');
});

const answer = (message: Partial<DBusMessage>) =>
  encodeMessage({
    type: MESSAGE_TYPE.return,
    flags: 0,
    serial: 9,
    signature: '',
    body: [],
    ...message,
  });

/** A bus that answers as it is told to; null for silence. */
function bus(reply: (message: DBusMessage) => Buffer | null, greeting = 'OK 1234\r\n') {
  const written: Buffer[] = [];
  let give = (_: Buffer) => {};
  let tellClosed = () => {};
  const stream: BusStream = {
    onData: (listener) => {
      give = listener;
    },
    onClose: (listener) => {
      tellClosed = listener;
    },
    end: () => tellClosed(),
    write(bytes) {
      written.push(Buffer.from(bytes));
      queueMicrotask(() => {
        if (bytes[0] === 0) give(Buffer.from(greeting));
        else if (bytes[0] === 108) {
          const answered = reply(decodeMessage(bytes));
          // In pieces, as sockets deliver.
          if (answered)
            for (const at of [0, 7, 30])
              give(answered.subarray(at, at === 0 ? 7 : at === 7 ? 30 : undefined));
        }
      });
    },
  };
  return { stream, written, give: (bytes: Buffer) => give(bytes) };
}

const NAME = { signature: 's', body: [':1.5'] };
const CALL = { destination: 'a.b', path: '/', iface: 'a.b', member: 'Do' };

it('signs in, matches answers to calls, and fails all of them when the bus goes', async () => {
  const { stream, written, give } = bus(({ serial, member }) => {
    if (member === 'Hello') return answer({ replySerial: serial, ...NAME });
    if (member === 'Silent') return null;
    const failure = { type: MESSAGE_TYPE.error, signature: 's', body: ['no'] };
    return answer({ replySerial: serial, errorName: 'a.b.Refused', ...failure });
  });
  const connection = await DBusConnection.open(stream, 1000);
  expect(written[0]?.toString('latin1')).toBe('\0AUTH EXTERNAL 31303030\r\n');
  expect(connection.uniqueName).toBe(':1.5');
  await expect(connection.call(CALL)).rejects.toThrow('a.b.Refused: no');
  const signals: unknown[] = [];
  connection.onSignal(({ body }) => signals.push(...body));
  const signal = answer({ type: MESSAGE_TYPE.signal, path: '/', iface: 'a', member: 'b', ...NAME });
  give(Buffer.concat([signal, signal]));
  expect(signals).toEqual([':1.5', ':1.5']);
  const waiting = connection.call({ ...CALL, member: 'Silent' });
  give(Buffer.from(`B${'x'.repeat(40)}`));
  await expect(waiting).rejects.toThrow('the bus connection closed');
  await expect(connection.call(CALL)).rejects.toThrow('the bus connection is closed');
});

it('says why the bus did not let it in', async () => {
  const { stream } = bus(() => null, 'REJECTED EXTERNAL\r\n');
  const refusal = 'the bus refused authentication: REJECTED EXTERNAL';
  await expect(DBusConnection.open(stream, 0)).rejects.toThrow(refusal);
});

it('finds the bus where the setting says', () => {
  const path = (setting?: string) => systemBusPath({ DBUS_SYSTEM_BUS_ADDRESS: setting });
  expect(path('unix:abstract=/tmp/x;unix:guid=1,path=/tmp/a%20b,x=1')).toBe('/tmp/a b');
  expect(path('tcp:host=x')).toBe('/run/dbus/system_bus_socket');
  expect(path()).toBe('/run/dbus/system_bus_socket');
});
