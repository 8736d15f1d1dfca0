import type { SignalKServer } from './address.ts';
import { SIGNALK_PATHS } from './position-reader.ts';

export const SIGNALK_STREAM_PATH = '/signalk/v1/stream';

/** Asks the server to send nothing until the client says what it wants. */
export const signalKStreamUrl = ({ host, port }: SignalKServer): string =>
  `ws://${host}:${port}${SIGNALK_STREAM_PATH}?subscribe=none`;

export const SIGNALK_SUBSCRIPTION = JSON.stringify({
  context: 'vessels.self',
  subscribe: Object.values(SIGNALK_PATHS).map((path) => ({ path, policy: 'instant' })),
});

export interface SocketEvents {
  onOpen(): void;
  onMessage(data: unknown): void;
  onClose(): void;
}

export interface Socket {
  send(text: string): void;
  /** Closes the socket; no event follows. */
  close(): void;
}

/** Fails with "SecurityError" where the page may not, and "NoWebSocket" where it can't. */
export type OpenSocket = (url: string, events: SocketEvents) => Socket;
