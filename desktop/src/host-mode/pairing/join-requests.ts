import { b64url } from '../hub-encoding.ts';
import type { Admission } from './known-devices.ts';
import { makeRoom } from './make-room.ts';
import { clientCommit, matchingDigits } from './pair-proof.ts';

export const JOIN_REQUEST_LIFETIME_S = 120;
/** A phone reveals its number at once. One whose message was lost must not wait until it may ask again. */
const REVEAL_WITHIN_S = 20;
export const NONCE_BYTES = 32;
const ID_BYTES = 16;
/** Anybody on the network may ask. Whoever asks most gives way. */
const MAX_REQUESTS = 64;
/** The captain compares the digits of each: more from one stranger would bury the others. */
const MAX_REQUESTS_OF_ADDRESS = 4;
/** A device can have as many IPv6 addresses as it likes, so all of them together have a limit, too. */
const MAX_REQUESTS_OF_SENDER = 16;
/**
 * The most in the time that a request lives. Whoever stands between a phone and this computer could ask
 * until a number gives the digits that the phone shows: there are a million.
 */
const MOST_NUMBERS = 256;
/** Who hasn't asked yet still may: one stranger would use up the numbers of the whole crew. */
const MOST_NUMBERS_WITH_NEWCOMERS = 1024;

/** Who asks, as far as the phone tells. */
export interface Asking {
  address: string;
  sender: string;
  deviceName: string;
  pass: string;
  passJkt: string;
  clientCommit: string;
}

export interface JoinRequest extends Asking {
  requestId: string;
  hubNonce: string;
  endsAt: number;
  digits: string | null;
  state: 'awaiting-reveal' | 'pending' | 'approved' | 'denied';
  approved: Admission | null;
}

export interface PendingRequest {
  requestId: string;
  deviceName: string;
  digits: string;
  secondsLeft: number;
}

/** Phones that ask to join, and wait for the captain to compare their digits. */
export class JoinRequests {
  readonly #uptime: () => number;
  readonly #random: (count: number) => Uint8Array;
  readonly #requests = new Map<string, JoinRequest>();
  /** To whom the last numbers were given. */
  #given: readonly { sender: string; at: number }[] = [];

  constructor(uptime: () => number, random: (count: number) => Uint8Array) {
    this.#uptime = uptime;
    this.#random = random;
  }

  /** How long somebody who has asked for all he may must wait; null when he may ask now. */
  waitMs({ address, sender }: Pick<Asking, 'address' | 'sender'>): number | null {
    const before = this.#uptime() - JOIN_REQUEST_LIFETIME_S * 1000;
    this.#given = this.#given.filter(({ at }) => at > before);
    const hasAsked = this.#given.some((each) => each.sender === sender);
    const inTheWay = this.#given.at(-(hasAsked ? MOST_NUMBERS : MOST_NUMBERS_WITH_NEWCOMERS));
    if (inTheWay) return inTheWay.at - before;
    const open = [...this.#requests.values()].filter(
      (each) => each.sender === sender && isWaiting(each),
    );
    const own = open.filter((each) => each.address === address);
    const full = [
      ...(own.length >= MAX_REQUESTS_OF_ADDRESS ? own.slice(0, 1) : []),
      ...(open.length >= MAX_REQUESTS_OF_SENDER ? open.slice(0, 1) : []),
    ].map(({ endsAt }) => endsAt - this.#uptime());
    return full.length > 0 ? Math.max(...full) : null;
  }

  add(asking: Asking): JoinRequest {
    makeRoom(this.#requests, MAX_REQUESTS);
    const request: JoinRequest = {
      ...asking,
      requestId: b64url(this.#random(ID_BYTES)),
      hubNonce: b64url(this.#random(NONCE_BYTES)),
      endsAt: this.#uptime() + JOIN_REQUEST_LIFETIME_S * 1000,
      digits: null,
      state: 'awaiting-reveal',
      approved: null,
    };
    this.#requests.set(request.requestId, request);
    this.#given = [...this.#given, { sender: asking.sender, at: this.#uptime() }];
    return request;
  }

  /** One that has not run out. */
  live(requestId: string): JoinRequest | undefined {
    this.forgetOld();
    return this.#requests.get(requestId);
  }

  /** Shows the digits to the captain; false, and the request is gone, for another number than was promised. */
  reveal(request: JoinRequest, pin: string, nonce: Uint8Array): boolean {
    if (clientCommit(nonce) !== request.clientCommit) {
      this.#requests.delete(request.requestId);
      return false;
    }
    const { passJkt: jkt, hubNonce } = request;
    request.digits = matchingDigits({ pin, jkt, hubNonce, clientNonce: b64url(nonce) });
    request.state = 'pending';
    return true;
  }

  end({ requestId }: JoinRequest): void {
    this.#requests.delete(requestId);
  }

  pending(): PendingRequest[] {
    this.forgetOld();
    return [...this.#requests.values()].flatMap(
      ({ state, digits, requestId, deviceName, endsAt }) => {
        const secondsLeft = Math.ceil((endsAt - this.#uptime()) / 1000);
        return state === 'pending' && digits
          ? [{ requestId, deviceName, digits, secondsLeft }]
          : [];
      },
    );
  }

  dropWaiting(): void {
    for (const request of this.#requests.values()) if (isWaiting(request)) this.end(request);
  }

  forgetOld(): void {
    for (const { requestId, endsAt, state } of this.#requests.values()) {
      const leftS = (endsAt - this.#uptime()) / 1000;
      const isLost =
        state === 'awaiting-reveal' && leftS <= JOIN_REQUEST_LIFETIME_S - REVEAL_WITHIN_S;
      if (leftS <= 0 || isLost) this.#requests.delete(requestId);
    }
  }
}

const isWaiting = ({ state }: JoinRequest): boolean =>
  state === 'awaiting-reveal' || state === 'pending';
