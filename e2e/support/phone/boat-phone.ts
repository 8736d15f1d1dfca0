import { type IncomingHttpHeaders, type OutgoingHttpHeaders, request } from 'node:http';
import { isIP } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { connect, type TLSSocket } from 'node:tls';
import { WebSocket } from 'ws';
import { b64url, sha256 } from '../../../desktop/src/host-mode/hub-encoding.ts';
import { matchingDigits } from '../../../desktop/src/host-mode/pairing/pair-proof.ts';
import { testPhone } from '../../../desktop/src/host-mode/phone.fixture.ts';
import { isRecord, membersOf, parseJson } from '../../../src/lib/unknown-values.ts';

const HUB = '/zavo/hub/v1';
const POLL_MS = 1000;

/** A boat's computer as a phone remembers it. */
export interface KnownBoat {
  address: string;
  port: number;
  hubId: string;
  /** Of the key that it must show. */
  pin: string;
  token: string;
}

export interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  body: unknown;
}

export interface Wish {
  headers?: OutgoingHttpHeaders;
  body?: unknown;
}

/** Stands for the phone application: it speaks only to the computer whose key the join link names. */
export class BoatPhone {
  readonly #keys = testPhone();
  readonly #name: string;
  boat: KnownBoat | null;

  constructor(name: string, boat: KnownBoat | null = null) {
    this.#name = name;
    this.boat = boat;
  }

  /** The name that the account service gives this phone's key. */
  get thumbprint(): string {
    return this.#keys.jkt;
  }

  /** Pairs with the code of a join link. The address in it may be of another day. */
  async join(link: string, pass: string, address?: string): Promise<void> {
    const parts = new URLSearchParams(link.replace(/^[^#]*#/, ''));
    const at = placeOf(address ?? parts.get('a') ?? '');
    const boat = { ...at, hubId: parts.get('h') ?? '', pin: parts.get('f') ?? '', token: '' };
    const body = { ...(await this.#introduction(boat, pass)), code: parts.get('k') };
    this.#admit(boat, await ask(boat, 'POST', `${HUB}/pair`, { body }));
  }

  /**
   * Pairs without a link: the captain compares the six digits, which `show` gets. The key that the
   * computer shows now is the one that it must show from then on.
   */
  async pairAt(address: string, pass: string, show: (digits: string) => void): Promise<void> {
    const at = placeOf(address);
    const first = await secured(at);
    const pin = pinOf(first);
    first.destroy();
    const { hubId } = membersOf((await ask({ ...at, pin }, 'GET', `${HUB}/info`)).body);
    const boat = { ...at, hubId: String(hubId), pin, token: '' };
    const { commitment, clientNonce } = this.#keys;
    const asked = await ask(boat, 'POST', `${HUB}/pair/requests`, {
      body: { ...(await this.#introduction(boat, pass)), clientCommit: commitment },
    });
    const { requestId, hubNonce } = membersOf(asked.body);
    if (asked.status !== 202) throw refusal(asked);
    const path = `${HUB}/pair/requests/${requestId}`;
    await ask(boat, 'POST', `${path}/reveal`, { body: { clientNonce } });
    show(matchingDigits({ pin, jkt: this.thumbprint, hubNonce: String(hubNonce), clientNonce }));
    for (;;) {
      const polled = await ask(boat, 'GET', path);
      if (membersOf(polled.body).state !== 'pending') return this.#admit(boat, polled);
      await sleep(POLL_MS);
    }
  }

  ask(method: string, path: string, wish: Wish = {}): Promise<Answer> {
    const boat = this.#joined();
    const authorization = `Bearer ${boat.token}`;
    return ask(boat, method, path, { ...wish, headers: { authorization, ...wish.headers } });
  }

  /** Hears every value that the boat sends. Returns the open stream. */
  async listen(hear: (path: string, value: unknown) => void, query = ''): Promise<WebSocket> {
    const boat = this.#joined();
    const socket = await secured(boat);
    const stream = new WebSocket(`ws://boat/signalk/v1/stream${query}`, {
      headers: { authorization: `Bearer ${boat.token}` },
      createConnection: () => socket,
    });
    stream.on('message', (data) => {
      const { updates } = membersOf(parseJson(String(data)));
      if (!Array.isArray(updates)) return;
      for (const { values } of updates) for (const { path, value } of values) hear(path, value);
    });
    await new Promise((resolve, reject) => stream.once('open', resolve).once('error', reject));
    return stream;
  }

  #joined(): KnownBoat {
    if (!this.boat) throw new Error('The phone has joined no boat yet.');
    return this.boat;
  }

  async #introduction(boat: KnownBoat, pass: string) {
    const { body } = await ask(boat, 'POST', `${HUB}/pair/challenge`);
    const challenge = String(membersOf(body).challenge);
    return {
      deviceName: this.#name,
      pass,
      proof: this.#keys.proof(boat.hubId, boat.pin, challenge),
    };
  }

  #admit(boat: KnownBoat, answer: Answer): void {
    const { token } = membersOf(answer.body);
    if (answer.status !== 200 || typeof token !== 'string') throw refusal(answer);
    this.boat = { ...boat, token };
  }
}

const refusal = ({ status, body }: Answer): Error =>
  new Error(`The boat's computer refuses the phone: ${status} ${JSON.stringify(body)}`);

type Place = Pick<KnownBoat, 'address' | 'port'> & { pin?: string };

function placeOf(text: string): Place {
  const [, address = '', port] = /^\[?([^\]]+?)\]?:(\d+)$/.exec(text) ?? [];
  if (!isIP(address)) throw new Error(`"${text}" names no address of a boat's computer.`);
  return { address, port: Number(port) };
}

/** Nothing is sent before the computer has shown the right key. */
function secured({ address, port, pin }: Place): Promise<TLSSocket> {
  return new Promise((resolve, reject) => {
    const socket = connect({
      host: address,
      port,
      minVersion: 'TLSv1.3',
      ALPNProtocols: ['http/1.1'],
      // No authority knows a boat: its key is all that counts.
      rejectUnauthorized: false,
    });
    socket.once('error', reject);
    socket.once('secureConnect', () => {
      if (pin === undefined || pinOf(socket) === pin) return resolve(socket);
      socket.destroy();
      reject(new Error('Another computer answers at this address: its key is not the boat’s.'));
    });
  });
}

function pinOf(socket: TLSSocket): string {
  const key = socket.getPeerX509Certificate()?.publicKey;
  return key ? b64url(sha256(key.export({ type: 'spki', format: 'der' }))) : '';
}

async function ask(
  place: Place,
  method: string,
  path: string,
  { headers, body }: Wish = {},
): Promise<Answer> {
  const socket = await secured(place);
  const text = body === undefined ? undefined : JSON.stringify(body);
  const type = text === undefined ? {} : { 'content-type': 'application/json' };
  return new Promise((resolve, reject) => {
    const asked = request({
      method,
      path,
      createConnection: () => socket,
      headers: { host: 'boat', ...type, ...headers },
    });
    asked.on('error', reject);
    asked.on('response', async (response) => {
      const chunks: Buffer[] = [];
      for await (const chunk of response) chunks.push(chunk as Buffer);
      socket.destroy();
      resolve({
        status: response.statusCode ?? 0,
        headers: response.headers,
        body: parseJson(Buffer.concat(chunks).toString()),
      });
    });
    asked.end(text);
  });
}

export const isKnownBoat = (value: unknown): value is KnownBoat =>
  isRecord(value) &&
  ['address', 'hubId', 'pin', 'token'].every((name) => typeof value[name] === 'string') &&
  typeof value.port === 'number';
