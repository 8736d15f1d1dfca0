import { createServer, type Server } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';

const MAX_HEAD_BYTES = 16 * 1024;
const HEAD_WAIT_MS = 5_000;

/**
 * The browser sends every plain WebSocket through this proxy, because nothing else sees one before
 * it is open. The gate reads where the page wants to go and asks the rule.
 */
export class SocketGate {
  /** Refuses everything until the core has set its rule. */
  allowed: (address: string) => boolean = () => false;
  readonly #server: Server;

  constructor() {
    this.#server = createServer((_, answer) => answer.writeHead(403).end());
    this.#server.on('connect', (request, socket: Socket) => {
      socket.on('error', () => socket.destroy());
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      this.#judge(request.url ?? '', socket);
    });
  }

  async open(): Promise<number> {
    await new Promise<void>((resolve, reject) => {
      this.#server.once('error', reject).listen(0, '127.0.0.1', resolve);
    });
    return (this.#server.address() as AddressInfo).port;
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  #judge(target: string, socket: Socket): void {
    let head = Buffer.alloc(0);
    const late = setTimeout(() => socket.destroy(), HEAD_WAIT_MS);
    socket.on('close', () => clearTimeout(late));
    const read = (piece: Buffer) => {
      head = Buffer.concat([head, piece]);
      if (head.length > MAX_HEAD_BYTES) return socket.destroy();
      if (!head.includes('\r\n\r\n')) return;
      clearTimeout(late);
      socket.off('data', read).pause();
      const address = wantedAddress(target, head.toString('latin1'));
      if (address === null || !this.allowed(address)) {
        socket.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\nConnection: close\r\n\r\n');
        return;
      }
      const { hostname, port } = new URL(address);
      const far = connect(Number(port || 80), hostname.replace(/^\[|\]$/g, ''), () => {
        far.write(head);
        far.pipe(socket).pipe(far);
      });
      far.on('error', () => socket.destroy()).on('close', () => socket.destroy());
      socket.on('close', () => far.destroy());
    };
    socket.on('data', read);
  }
}

/** The address that the page asked for, put together from the proxy request and what follows it. */
export function wantedAddress(target: string, head: string): string | null {
  const path = /^GET (\/\S*) HTTP\/1\.1\r\n/.exec(head)?.[1];
  const upgrade = /\r\nupgrade:[ \t]*websocket[ \t]*\r\n/i.test(head);
  if (!path || !upgrade) return null;
  const login = /\r\nauthorization:[ \t]*basic[ \t]+([\w+/=]+)/i.exec(head)?.[1];
  const [user = '', ...password] = login ? Buffer.from(login, 'base64').toString().split(':') : [];
  const before = login
    ? `${encodeURIComponent(user)}:${encodeURIComponent(password.join(':'))}@`
    : '';
  const address = `ws://${before}${target}${path}`;
  return URL.canParse(address) ? address : null;
}
