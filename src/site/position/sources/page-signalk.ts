import type { SignalKServer } from '../../../instruments/signalk/address.ts';
import { SignalKClient, type SignalKClientDeps } from '../../../instruments/signalk/client.ts';
import type { OpenSocket } from '../../../instruments/signalk/stream.ts';
import { askLocalNetwork } from './page-permission.ts';

/** A client that reaches its server from this page. */
export const createPageSignalKClient = (
  server: SignalKServer,
  inDesktop: boolean,
  others: Pick<SignalKClientDeps, 'tuning' | 'onOpen' | 'onHello'> = {},
): SignalKClient =>
  new SignalKClient({
    server,
    hostGates: inDesktop,
    secure: globalThis.isSecureContext ?? true,
    openSocket: openPageSocket,
    permission: askLocalNetwork,
    ...others,
  });

export const openPageSocket: OpenSocket = (url, events) => {
  if (!globalThis.WebSocket)
    throw Object.assign(new Error('no WebSocket'), { name: 'NoWebSocket' });
  const socket = new WebSocket(url);
  socket.onopen = () => events.onOpen();
  socket.onmessage = ({ data }) => events.onMessage(data);
  socket.onclose = () => events.onClose();
  return {
    send: (text) => socket.send(text),
    close() {
      socket.onopen = null;
      socket.onmessage = null;
      socket.onclose = null;
      socket.close();
    },
  };
};
