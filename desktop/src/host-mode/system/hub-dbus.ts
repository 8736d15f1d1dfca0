import { connect } from 'node:net';
import { Listeners } from '../../../../src/lib/listeners.ts';
import {
  type DBusMessage,
  decodeMessage,
  encodeMessage,
  isLittleEndian,
  MESSAGE_TYPE,
  messageLength,
} from './dbus-message.ts';

export type { DBusMessage } from './dbus-message.ts';

const CALL_TIMEOUT_MS = 10_000;
/** The longest message that the bus allows. */
const LONGEST_MESSAGE = 2 ** 27;
const SYSTEM_BUS = '/run/dbus/system_bus_socket';
const HELLO = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  iface: 'org.freedesktop.DBus',
  member: 'Hello',
} as const;

/** What a connection runs on. */
export interface BusStream {
  write(bytes: Uint8Array): void;
  onData(listener: (chunk: Buffer) => void): void;
  /** The listener is called once. */
  onClose(listener: () => void): void;
  end(): void;
}

export interface DBusCall {
  destination: string;
  path: string;
  iface: string;
  member: string;
  signature?: string;
  body?: readonly unknown[];
}

export class DBusError extends Error {
  readonly errorName: string;

  constructor(errorName: string, text: string) {
    super(`${errorName}: ${text}`);
    this.errorName = errorName;
  }
}

interface Pending {
  resolve(values: readonly unknown[]): void;
  reject(failure: Error): void;
  timer: NodeJS.Timeout;
}

/** A client's connection to a message bus of Linux. */
export class DBusConnection {
  readonly #stream: BusStream;
  readonly #pending = new Map<number, Pending>();
  readonly #signals = new Listeners<DBusMessage>();
  readonly #closings = new Set<() => void>();
  #received = Buffer.alloc(0);
  #serial = 0;
  closed = false;
  /** The name that the bus gave this connection. */
  uniqueName = '';

  private constructor(stream: BusStream) {
    this.#stream = stream;
  }

  /** Signs in as the user of this process. */
  static async open(stream: BusStream, uid: number): Promise<DBusConnection> {
    const connection = new DBusConnection(stream);
    await connection.#signIn(uid);
    try {
      const [name] = await connection.call(HELLO);
      if (typeof name === 'string') connection.uniqueName = name;
      return connection;
    } catch (failure) {
      connection.close();
      throw failure;
    }
  }

  call({ signature = '', body = [], ...target }: DBusCall): Promise<readonly unknown[]> {
    return new Promise((resolve, reject) => {
      if (this.closed) throw new Error('the bus connection is closed');
      const serial = this.#serial + 1;
      const type = MESSAGE_TYPE.call;
      const bytes = encodeMessage({ ...target, type, flags: 0, serial, signature, body });
      this.#serial = serial;
      const timer = setTimeout(() => {
        this.#pending.delete(serial);
        const { iface, member } = target;
        reject(new Error(`${iface}.${member}: no reply in ${CALL_TIMEOUT_MS} ms`));
      }, CALL_TIMEOUT_MS);
      this.#pending.set(serial, { resolve, reject, timer });
      this.#stream.write(bytes);
    });
  }

  /** Every signal that reaches this connection; which ones do is asked of the bus. */
  readonly onSignal = this.#signals.add;

  onClose(listener: () => void): () => void {
    if (this.closed) listener();
    else this.#closings.add(listener);
    return () => void this.#closings.delete(listener);
  }

  close(): void {
    this.#stream.end();
    this.#end();
  }

  #signIn(uid: number): Promise<void> {
    return new Promise((resolve, reject) => {
      let answer = '';
      let isIn = false;
      const slow = setTimeout(() => {
        reject(new Error(`the bus did not answer in ${CALL_TIMEOUT_MS} ms`));
        this.close();
      }, CALL_TIMEOUT_MS);
      this.#stream.onClose(() => {
        clearTimeout(slow);
        reject(new Error('the bus closed during authentication'));
        this.#end();
      });
      this.#stream.onData((chunk) => {
        if (isIn) return this.#receive(chunk);
        answer += chunk.toString('latin1');
        const end = answer.indexOf('\r\n');
        if (end < 0) return;
        clearTimeout(slow);
        const line = answer.slice(0, end);
        if (!line.startsWith('OK ')) {
          reject(new Error(`the bus refused authentication: ${line}`));
          return this.#stream.end();
        }
        isIn = true;
        this.#stream.write(Buffer.from('BEGIN\r\n'));
        resolve();
        this.#receive(Buffer.from(answer.slice(end + 2), 'latin1'));
      });
      const user = Buffer.from(String(uid)).toString('hex');
      this.#stream.write(Buffer.from(`\0AUTH EXTERNAL ${user}\r\n`));
    });
  }

  #receive(chunk: Buffer): void {
    this.#received = Buffer.concat([this.#received, chunk]);
    try {
      while (!this.closed) {
        const length = messageLength(this.#received);
        if (length === null) return;
        if (!isLittleEndian(this.#received) || length > LONGEST_MESSAGE) {
          throw new Error('not a message of this bus');
        }
        if (this.#received.length < length) return;
        const message = decodeMessage(this.#received.subarray(0, length));
        this.#received = this.#received.subarray(length);
        this.#dispatch(message);
      }
    } catch {
      this.close();
    }
  }

  #dispatch(message: DBusMessage): void {
    if (message.type === MESSAGE_TYPE.signal) {
      this.#signals.tell(message);
      return;
    }
    const pending = this.#pending.get(message.replySerial ?? -1);
    if (!pending || message.type === MESSAGE_TYPE.call) return;
    this.#pending.delete(message.replySerial!);
    clearTimeout(pending.timer);
    if (message.type === MESSAGE_TYPE.return) pending.resolve(message.body);
    else pending.reject(errorOf(message));
  }

  #end(): void {
    if (this.closed) return;
    this.closed = true;
    for (const { timer, reject } of this.#pending.values()) {
      clearTimeout(timer);
      reject(new Error('the bus connection closed'));
    }
    this.#pending.clear();
    for (const listener of this.#closings) listener();
    this.#closings.clear();
  }
}

function errorOf({ errorName, body: [text] }: DBusMessage): DBusError {
  const name = errorName ?? 'org.freedesktop.DBus.Error.Failed';
  return new DBusError(name, typeof text === 'string' ? text : '');
}

export const unixStream = (path: string): Promise<BusStream> =>
  new Promise((resolve, reject) => {
    const socket = connect(path);
    socket.once('error', reject);
    socket.once('connect', () => {
      socket.off('error', reject);
      socket.on('error', () => socket.destroy());
      resolve({
        write: (bytes) => void socket.write(bytes),
        onData: (listener) => void socket.on('data', listener),
        onClose: (listener) => void socket.once('close', listener),
        end: () => void socket.destroy(),
      });
    });
  });

/** The first address of the setting that names a file, or where the bus usually is. */
export function systemBusPath(environment: Readonly<Record<string, string | undefined>>): string {
  const addresses = environment.DBUS_SYSTEM_BUS_ADDRESS?.split(';') ?? [];
  for (const address of addresses) {
    const [, path] = /^unix:(?:.*,)?path=([^,]*)/.exec(address) ?? [];
    if (path !== undefined) return decodeURIComponent(path);
  }
  return SYSTEM_BUS;
}
