export interface SignalKServer {
  host: string;
  port: number;
}

const STREAM_PATH = '/signalk/v1/stream';

/** Pages may open one plain WebSocket only: the data stream of the chosen Signal K server. */
export function signalKSocketDecision(
  address: string,
  server: SignalKServer | null,
): 'allow' | 'cancel' {
  if (!server || !URL.canParse(address)) return 'cancel';
  const { protocol, username, password, hostname, port, pathname } = new URL(address);
  const allowed =
    protocol === 'ws:' &&
    username === '' &&
    password === '' &&
    hostname.toLowerCase() === server.host.toLowerCase() &&
    Number(port || 80) === server.port &&
    pathname === STREAM_PATH;
  return allowed ? 'allow' : 'cancel';
}
