import {
  decodeMessage,
  encodeMessage,
  MESSAGE_TYPE,
  messageLength,
} from '../../desktop/src/host-mode/system/dbus-message.ts';
import {
  DBusConnection,
  systemBusPath,
  unixStream,
} from '../../desktop/src/host-mode/system/hub-dbus.ts';
import {
  NETWORK_MANAGER,
  NETWORK_MANAGER_PATH,
} from '../../desktop/src/host-mode/system/network-manager.ts';
import type { Computer } from './boat-network.ts';

/** Far from the numbers of what the connection asks by itself. */
const FIRST_SERIAL = 1_000_000;

/** Stands in for NetworkManager on a computer's bus, with one Wi-Fi network that has a password. */
export async function startNetworkManager(
  { link, env }: Computer,
  { router, ssid }: { router: string; ssid: string },
): Promise<{ end(): void }> {
  const objects: Record<string, unknown[]> = {
    [NETWORK_MANAGER_PATH]: [['Devices', { sig: 'ao', value: ['/device'] }]],
    '/device': [
      ['Interface', { sig: 's', value: link }],
      ['DeviceType', { sig: 'u', value: 2 }],
      ['Ip4Config', { sig: 'o', value: '/config' }],
      ['ActiveAccessPoint', { sig: 'o', value: '/point' }],
    ],
    '/config': [['Gateway', { sig: 's', value: router }]],
    '/point': [
      ['Ssid', { sig: 'ay', value: Buffer.from(ssid) }],
      ['Flags', { sig: 'u', value: 1 }],
      ['WpaFlags', { sig: 'u', value: 0 }],
      ['RsnFlags', { sig: 'u', value: 0x100 }],
    ],
  };
  const stream = await unixStream(systemBusPath(env));
  let received = Buffer.alloc(0);
  let serial = FIRST_SERIAL;
  const answer = (chunk: Buffer) => {
    received = Buffer.concat([received, chunk]);
    for (;;) {
      const length = messageLength(received);
      if (length === null || received.length < length) return;
      const asked = decodeMessage(received.subarray(0, length));
      received = received.subarray(length);
      if (asked.type !== MESSAGE_TYPE.call) continue;
      serial += 1;
      const to = { destination: asked.sender, replySerial: asked.serial };
      const body = [objects[asked.path ?? ''] ?? []];
      const type = MESSAGE_TYPE.return;
      stream.write(encodeMessage({ ...to, type, flags: 1, serial, signature: 'a{sv}', body }));
    }
  };
  let isIn = false;
  const bus = await DBusConnection.open(
    {
      ...stream,
      onData: (listener) =>
        stream.onData((chunk) => {
          listener(chunk);
          // The first one only lets this program in.
          if (isIn) answer(chunk);
          isIn = true;
        }),
    },
    process.getuid?.() ?? 0,
  );
  const destination = 'org.freedesktop.DBus';
  await bus.call({
    destination,
    path: '/org/freedesktop/DBus',
    iface: destination,
    member: 'RequestName',
    signature: 'su',
    body: [NETWORK_MANAGER, 0],
  });
  return { end: () => bus.close() };
}
