import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';

/** Sends lines like a gateway on the boat's network: to every TCP client, and as UDP datagrams. */
export class LinePlayer {
  readonly #clients = new Set<Socket>();
  readonly #server = createServer((client) => {
    this.#clients.add(client);
    client.on('error', () => {});
    client.on('close', () => this.#clients.delete(client));
    // What an application says to its instruments is not heard.
    client.resume();
  });
  readonly #datagrams = createSocket('udp4');

  /** Answers the port once clients can connect; 0 asks for a free one. */
  async listen(wanted: number, host = '127.0.0.1'): Promise<number> {
    this.#server.listen(wanted, host);
    await once(this.#server, 'listening');
    const { port } = this.#server.address() as AddressInfo;
    this.#datagrams.connect(port, host);
    await once(this.#datagrams, 'connect');
    // Nobody has to listen for datagrams.
    this.#datagrams.on('error', () => {});
    return port;
  }

  get clients(): number {
    return this.#clients.size;
  }

  send(lines: readonly string[]): void {
    const texts = lines.map((line) => `${line}\r\n`);
    for (const client of this.#clients) client.write(texts.join(''), 'latin1');
    for (const text of texts) this.#datagrams.send(text, () => {});
  }

  close(): void {
    for (const client of this.#clients) client.destroy();
    this.#server.close();
    this.#datagrams.close();
  }
}
