import { MANUFACTURER_CODES } from './canboat/manufacturers.ts';
import { READ_SET } from './canboat/read-set.ts';
import { readNumber, readText } from './decode.ts';
import type { N2kMessage } from './frame.ts';
import { isFast, isIdentityPgn } from './pgn-policy.ts';
import { N2kReceiver } from './receiver.ts';

const MAX_CHARS = 48;

/** What a device on an NMEA 2000 bus says it is. */
export interface DeviceClaim {
  manufacturer: string | null;
  model: string | null;
}

/** The claims of all devices on a bus, by address. */
export class DeviceClaims {
  readonly #receiver: N2kReceiver;
  /** An address is one byte, so there are at most 256. */
  readonly #claims = new Map<number, DeviceClaim>();

  constructor(now?: () => number) {
    this.#receiver = new N2kReceiver({ wants: isIdentityPgn, isFast, now });
  }

  accept(line: string): void {
    const message = this.#receiver.accept(line);
    if (!message) return;
    const claim = this.of(message.source);
    this.#claims.set(message.source, { ...claim, ...readClaim(message) });
  }

  of(address: number): DeviceClaim {
    return this.#claims.get(address) ?? { manufacturer: null, model: null };
  }

  /** Forgets half-received messages: the connection they came over is gone. */
  connectionLost(): void {
    this.#receiver.reset();
  }
}

function readClaim({ pgn, data }: N2kMessage): Partial<DeviceClaim> {
  if (pgn === 126996) {
    const model = readText(data, READ_SET[pgn].modelId);
    return { model: model?.slice(0, MAX_CHARS) ?? null };
  }
  const code = readNumber(data, READ_SET[60928].manufacturerCode);
  if (code === null) return { manufacturer: null };
  const name = MANUFACTURER_CODES.get(code) ?? `manufacturer code ${code}`;
  return { manufacturer: name.slice(0, MAX_CHARS) };
}
