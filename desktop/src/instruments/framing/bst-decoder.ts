import { asLine, type GatewayReading, MALFORMED } from './n2k-gateway-formats.ts';

/** What marks a packet's ends: each mark follows the escape; the escape itself is sent twice. */
const ESCAPE = 0x10;
const START = 0x02;
const END = 0x03;

/** The command of a message that the gateway received from the bus. */
const RECEIVED = 0x93;
/** Priority, PGN, destination, source, time and data length stand before a message's data. */
const HEAD_BYTES = 11;
/** Command, length, and the byte that brings the sum of all to 0. */
const FRAMING_BYTES = 3;
const MAX_PACKET_BYTES = FRAMING_BYTES + HEAD_BYTES + 255;

/** Takes packets out of a gateway's stream, in which one character stands for one byte. */
export class BstDecoder {
  /** The packet in progress; null between packets. */
  #packet: number[] | null = null;
  #isEscaped = false;

  push(chunk: string): GatewayReading[] {
    const readings: GatewayReading[] = [];
    for (let at = 0; at < chunk.length; at++) {
      const reading = this.#take(chunk.charCodeAt(at) & 0xff);
      if (reading) readings.push(reading);
    }
    return readings;
  }

  reset(): void {
    this.#packet = null;
    this.#isEscaped = false;
  }

  #take(byte: number): GatewayReading | null {
    if (!this.#isEscaped) {
      if (byte !== ESCAPE) return this.#add(byte);
      this.#isEscaped = true;
      return null;
    }
    this.#isEscaped = false;
    const packet = this.#packet;
    if (byte === START) {
      this.#packet = [];
      return packet && MALFORMED;
    }
    if (byte === ESCAPE) return this.#add(byte);
    this.#packet = null;
    return packet && (byte === END ? readBstPacket(packet) : MALFORMED);
  }

  #add(byte: number): GatewayReading | null {
    if (!this.#packet) return null;
    if (this.#packet.length < MAX_PACKET_BYTES) {
      this.#packet.push(byte);
      return null;
    }
    this.#packet = null;
    return MALFORMED;
  }
}

function readBstPacket(bytes: readonly number[]): GatewayReading {
  if (bytes.length < FRAMING_BYTES) return MALFORMED;
  if (bytes.reduce((sum, byte) => sum + byte, 0) % 256 !== 0) return { kind: 'badChecksum' };
  const [command, length, ...rest] = bytes;
  if (length !== bytes.length - FRAMING_BYTES) return MALFORMED;
  if (command !== RECEIVED) return { kind: 'status' };

  const [priority, pgnLow, pgnMiddle, pgnHigh, destination, source] = rest;
  const dataLength = rest[HEAD_BYTES - 1];
  if (length < HEAD_BYTES || dataLength !== length - HEAD_BYTES) return MALFORMED;
  return asLine({
    priority: priority!,
    pgn: pgnLow! + 256 * pgnMiddle! + 65536 * pgnHigh!,
    destination: destination!,
    source: source!,
    data: Uint8Array.from(rest.slice(HEAD_BYTES, length)),
  });
}
