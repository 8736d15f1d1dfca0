import { randomBytes, timingSafeEqual } from 'node:crypto';
import * as v from 'valibot';
import { readerOf, record } from '../../../../src/lib/schema.ts';
import { membersOf } from '../../../../src/lib/unknown-values.ts';
import { b64url, bytesOf, crockfordFromRandomBytes, isCrockford, sha256 } from '../hub-encoding.ts';
import { senderOf } from '../networks/hub-addresses.ts';
import { cleanDeviceName } from './device-name.ts';
import { cnfJkt, type PassKeys, verifyPass } from './device-pass.ts';
import { decodeCompact } from './hub-jws.ts';
import { makeRoom } from './make-room.ts';
import { clientCommit, matchingDigits, verifyProof } from './pair-proof.ts';
import type { DeviceRole, PairedDevice } from './paired-device.ts';
import { PairingLock } from './pairing-lock.ts';
import { CHALLENGE_LIFETIME_S, ProofChallenges } from './proof-challenges.ts';

const PAIRING_CODE_LENGTH = 20;
export const PAIRING_CODE_LIFETIME_S = 600;
const PAIR_REQUEST_LIFETIME_S = 120;
/** A phone reveals its number at once. One whose message was lost must not wait until it may ask again. */
const REVEAL_WITHIN_S = 20;
const NONCE_BYTES = 32;
const ID_BYTES = 16;
const DEVICE_TOKEN_BYTES = 32;
export const MAX_DEVICES = 16;
const DEVICE_UNSEEN_LIMIT_MS = 2_592_000_000;
/** A device in daily use is told of often enough to stay known over a restart. */
const SEEN_NEWS_MS = 86_400_000;
/** Anybody on the network may ask. Whoever asks most gives way. */
const MAX_REQUESTS = 64;
/** The captain compares the digits of each: more from one sender would bury the others. */
const MAX_REQUESTS_OF_SENDER = 4;

export type PairingFailure =
  | { status: 400; error: 'bad_request' }
  | { status: 401; error: 'bad_code' }
  | { status: 403; error: 'bad_proof' }
  | { status: 409; error: 'hub_full' }
  | { status: 410; error: 'request_expired' }
  | { status: 423; error: 'locked'; retryAfterS: number };

export type PairingResult<Value> = { ok: true; value: Value } | { ok: false; fail: PairingFailure };

export interface Admission {
  deviceId: string;
  /** Given here, and never again. */
  token: string;
  role: DeviceRole;
}

export type PairRequestAnswer =
  { state: 'pending' } | { state: 'denied' } | ({ state: 'approved' } & Admission);

export interface PendingRequest {
  requestId: string;
  deviceName: string;
  digits: string;
  expiresAt: number;
}

/** What a phone says of itself, whichever way it joins. */
const introduction = {
  deviceName: v.pipe(v.string(), v.transform(cleanDeviceName), v.string()),
  pass: v.string(),
  proof: v.optional(v.unknown()),
};
const readPairWithCode = readerOf(record({ ...introduction, code: v.string() }));
const readPairRequest = readerOf(
  record({
    ...introduction,
    clientCommit: v.pipe(
      v.string(),
      v.check((text) => bytesOf(text, NONCE_BYTES) !== null),
    ),
  }),
);

/** By which a phone joins without the captain's press. */
export interface OpenCode {
  code: string;
  expiresAt: number;
}

interface PairRequest {
  requestId: string;
  sender: string;
  deviceName: string;
  pass: string;
  passJkt: string;
  clientCommit: string;
  hubNonce: string;
  expiresAt: number;
  digits: string | null;
  state: 'awaiting-reveal' | 'pending' | 'approved' | 'denied';
  approved: Admission | null;
}

export interface PairingDependencies {
  hubId: string;
  pin: string;
  jwks: PassKeys;
  /** The account that is signed in on this computer. */
  hostAccount(): string | null;
  /** The one that was signed in last. */
  owner(): string | null;
  now?(): number;
  /** Time that no correction of the clock moves, in milliseconds. */
  uptime?(): number;
  random?(count: number): Uint8Array;
}

const fail = (failure: PairingFailure) => ({ ok: false, fail: failure }) as const;
const done = <Value>(value: Value) => ({ ok: true, value }) as const;

const lockedFor = (ms: number) =>
  fail({ status: 423, error: 'locked', retryAfterS: Math.max(1, Math.ceil(ms / 1000)) });

const BAD_REQUEST = fail({ status: 400, error: 'bad_request' });
const BAD_CODE = fail({ status: 401, error: 'bad_code' });
const BAD_PROOF = fail({ status: 403, error: 'bad_proof' });
const HUB_FULL = fail({ status: 409, error: 'hub_full' });
const REQUEST_EXPIRED = fail({ status: 410, error: 'request_expired' });

/** Decides which phones may read the boat's server, and which of them may steer. */
export class HubPairing {
  readonly #given: PairingDependencies;
  readonly #now: () => number;
  readonly #uptime: () => number;
  readonly #random: (count: number) => Uint8Array;
  readonly #lock = new PairingLock();
  readonly #challenges: ProofChallenges;
  readonly #requests = new Map<string, PairRequest>();
  readonly #listeners = new Set<() => void>();
  #devices = new Map<string, PairedDevice>();
  /** When each device was last told of as seen. */
  #toldSeen = new Map<string, number>();
  /** When each was heard, by uptime: a computer without its own clock may jump by months. */
  readonly #heard = new Map<string, number>();
  #code: OpenCode | null = null;

  constructor(given: PairingDependencies) {
    this.#given = given;
    this.#now = given.now ?? Date.now;
    this.#uptime = given.uptime ?? (() => performance.now());
    this.#random = given.random ?? randomBytes;
    this.#challenges = new ProofChallenges(this.#random);
  }

  // What phones ask

  challenge(): { challenge: string; expiresIn: number } {
    return {
      challenge: this.#challenges.issue(this.#uptime()),
      expiresIn: CHALLENGE_LIFETIME_S,
    };
  }

  /** Nobody can guess the code: whoever has it is let in, whatever others do meanwhile. */
  pairWithCode(body: unknown, address: string): PairingResult<Admission> {
    const sent = readPairWithCode(body);
    if (!sent) return BAD_REQUEST;
    const { code, pass, proof, deviceName: name } = sent;
    if (!this.#isOpenCode(code.toUpperCase())) {
      return this.#locked(address) ?? this.#counted(BAD_CODE, address);
    }
    const passJkt = jktOf(pass);
    if (passJkt === null) return BAD_REQUEST;
    if (!this.#proves(proof, passJkt)) return this.#counted(BAD_PROOF, address);
    if (!this.#hasRoomFor(passJkt)) return HUB_FULL;
    return done(this.#admit(name, passJkt, this.#standingOf(pass)));
  }

  request(
    body: unknown,
    address: string,
  ): PairingResult<{ requestId: string; hubNonce: string; expiresIn: number }> {
    const locked = this.#locked(address);
    if (locked) return locked;
    const sent = readPairRequest(body);
    if (!sent) return BAD_REQUEST;
    const { pass, proof, deviceName: name, clientCommit: commitment } = sent;
    const passJkt = jktOf(pass);
    if (passJkt === null) return BAD_REQUEST;
    if (!this.#proves(proof, passJkt)) return this.#counted(BAD_PROOF, address);
    if (!this.#hasRoomFor(passJkt)) return HUB_FULL;
    const sender = senderOf(address);
    const open = this.#openRequestsOf(sender);
    if (open.length >= MAX_REQUESTS_OF_SENDER)
      return lockedFor((open[0]?.expiresAt ?? 0) - this.#now());
    const requestId = b64url(this.#random(ID_BYTES));
    const hubNonce = b64url(this.#random(NONCE_BYTES));
    makeRoom(this.#requests, MAX_REQUESTS);
    this.#requests.set(requestId, {
      requestId,
      sender,
      deviceName: name,
      pass,
      passJkt,
      clientCommit: commitment,
      hubNonce,
      expiresAt: this.#now() + PAIR_REQUEST_LIFETIME_S * 1000,
      digits: null,
      state: 'awaiting-reveal',
      approved: null,
    });
    this.#changed();
    return done({ requestId, hubNonce, expiresIn: PAIR_REQUEST_LIFETIME_S });
  }

  reveal(requestId: string, body: unknown, address: string): PairingResult<{ state: 'pending' }> {
    const request = this.#live(requestId);
    if (!request) return REQUEST_EXPIRED;
    const { clientNonce } = membersOf(body);
    const nonce = bytesOf(clientNonce, NONCE_BYTES);
    if (!nonce || request.state !== 'awaiting-reveal') return BAD_REQUEST;
    if (clientCommit(nonce) !== request.clientCommit) {
      this.#requests.delete(requestId);
      this.#changed();
      return this.#counted(BAD_PROOF, address);
    }
    request.digits = matchingDigits({
      pin: this.#given.pin,
      jkt: request.passJkt,
      hubNonce: request.hubNonce,
      clientNonce: b64url(nonce),
    });
    request.state = 'pending';
    this.#changed();
    return done({ state: 'pending' });
  }

  /** A decision is told once. */
  poll(requestId: string): PairingResult<PairRequestAnswer> {
    const request = this.#live(requestId);
    if (!request) return REQUEST_EXPIRED;
    if (request.state !== 'approved' && request.state !== 'denied')
      return done({ state: 'pending' });
    this.#requests.delete(requestId);
    return done(
      request.approved ? { state: 'approved', ...request.approved } : { state: 'denied' },
    );
  }

  /** The device that holds the token, seen now. */
  authenticate(token: string): PairedDevice | null {
    const tokenHash = hashToken(token);
    const known = [...this.#devices.values()].find((device) => device.tokenHash === tokenHash);
    if (!known) return null;
    const device = { ...known, lastSeenAt: this.#now() };
    this.#devices.set(device.deviceId, device);
    this.#heard.set(device.deviceId, this.#uptime());
    if (device.lastSeenAt - (this.#toldSeen.get(device.deviceId) ?? 0) >= SEEN_NEWS_MS) {
      this.#toldSeen.set(device.deviceId, device.lastSeenAt);
      this.#changed();
    }
    return this.#asOfNow(device);
  }

  device(deviceId: string): PairedDevice | null {
    const device = this.#devices.get(deviceId);
    return device ? this.#asOfNow(device) : null;
  }

  devices(): PairedDevice[] {
    this.#sweep();
    return this.snapshot().map((device) => this.#asOfNow(device));
  }

  /** With all that the same phone was called before. */
  remove(deviceId: string): boolean {
    const device = this.#devices.get(deviceId);
    if (!device) return false;
    for (const { deviceId: own } of this.#devicesOf(device.jkt)) this.#forget(own);
    this.#changed();
    return true;
  }

  // What the captain decides at this computer

  /** The code that was opened last, until it is closed or has run out. */
  get code(): OpenCode | null {
    return this.#code;
  }

  openCode(): OpenCode {
    const code = crockfordFromRandomBytes(this.#random(PAIRING_CODE_LENGTH));
    const opened = { code, expiresAt: this.#now() + PAIRING_CODE_LIFETIME_S * 1000 };
    this.#code = opened;
    this.#changed();
    return opened;
  }

  closeCode(): void {
    this.#code = null;
    this.#changed();
  }

  pending(): PendingRequest[] {
    this.#sweep();
    return [...this.#requests.values()].flatMap(
      ({ state, digits, requestId, deviceName, expiresAt }) =>
        state === 'pending' && digits ? [{ requestId, deviceName, digits, expiresAt }] : [],
    );
  }

  approve(requestId: string): boolean {
    const request = this.#live(requestId);
    if (request?.state !== 'pending' || !this.#hasRoomFor(request.passJkt)) return false;
    const { deviceName, pass, passJkt } = request;
    request.approved = this.#admit(deviceName, passJkt, {
      ...this.#standingOf(pass),
      role: 'crew',
    });
    request.state = 'approved';
    this.#changed();
    return true;
  }

  deny(requestId: string): boolean {
    const request = this.#live(requestId);
    if (request?.state !== 'pending') return false;
    request.state = 'denied';
    this.#changed();
    return true;
  }

  makeCaptain(deviceId: string): boolean {
    const device = this.#devices.get(deviceId);
    if (device?.role !== 'crew') return false;
    this.#devices.set(deviceId, { ...device, role: 'captain' });
    this.#changed();
    return true;
  }

  /** Crew devices of the account that is signed in here. */
  captainCandidates(): PairedDevice[] {
    const account = this.#given.hostAccount();
    return this.snapshot().filter(
      ({ role, sub }) => role === 'crew' && account !== null && sub === account,
    );
  }

  // What is kept

  snapshot(): PairedDevice[] {
    return [...this.#devices.values()];
  }

  restore(devices: readonly PairedDevice[]): void {
    this.#devices = new Map(devices.map((device) => [device.deviceId, device]));
    this.#toldSeen = new Map(devices.map(({ deviceId, lastSeenAt }) => [deviceId, lastSeenAt]));
    this.#sweep();
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  #changed(): void {
    for (const listener of this.#listeners) listener();
  }

  /** Drops what has run out. */
  #sweep(): void {
    const now = this.#now();
    for (const { requestId, expiresAt, state } of this.#requests.values()) {
      const leftS = (expiresAt - now) / 1000;
      const isLost =
        state === 'awaiting-reveal' && leftS <= PAIR_REQUEST_LIFETIME_S - REVEAL_WITHIN_S;
      if (leftS <= 0 || isLost) this.#requests.delete(requestId);
    }
    for (const { deviceId, lastSeenAt } of this.#devices.values()) {
      const silentMs = this.#uptime() - (this.#heard.get(deviceId) ?? Number.NEGATIVE_INFINITY);
      if (Math.min(now - lastSeenAt, silentMs) > DEVICE_UNSEEN_LIMIT_MS) {
        this.#devices.delete(deviceId);
      }
    }
    if (this.#code && this.#code.expiresAt <= now) this.#code = null;
    this.#lock.forgetOld(this.#uptime());
  }

  #live(requestId: string): PairRequest | undefined {
    this.#sweep();
    return this.#requests.get(requestId);
  }

  #locked(address: string) {
    const leftS = this.#lock.leftS(address, this.#uptime());
    return leftS === null ? null : lockedFor(leftS * 1000);
  }

  #counted(failure: typeof BAD_CODE | typeof BAD_PROOF, address: string) {
    this.#lock.count(address, this.#uptime());
    return failure;
  }

  /** Those that the captain may still have to decide, the oldest first. */
  #openRequestsOf(sender: string): PairRequest[] {
    const isOpen = ({ state }: PairRequest) => state === 'awaiting-reveal' || state === 'pending';
    return [...this.#requests.values()].filter((each) => each.sender === sender && isOpen(each));
  }

  #isOpenCode(code: string): boolean {
    const open = this.#code;
    return (
      open !== null &&
      this.#now() < open.expiresAt &&
      isCrockford(code, PAIRING_CODE_LENGTH) &&
      timingSafeEqual(Buffer.from(code), Buffer.from(open.code))
    );
  }

  /** A challenge that has served is used up. */
  #proves(proof: unknown, passJkt: string): boolean {
    this.#sweep();
    const { hubId: hub, pin } = this.#given;
    const { chl } = membersOf(proof);
    if (!this.#challenges.isOpen(chl, this.#uptime())) return false;
    const { ok } = verifyProof(proof, { passJkt, hub, pin, challenge: chl });
    if (ok) this.#challenges.close(chl);
    return ok;
  }

  #devicesOf = (jkt: string): PairedDevice[] =>
    this.snapshot()
      .filter((device) => device.jkt === jkt)
      .sort((one, other) => other.lastSeenAt - one.lastSeenAt);

  /** A phone that is known needs no further place. */
  #hasRoomFor(jkt: string): boolean {
    return this.#devices.size < MAX_DEVICES || this.#devicesOf(jkt).length > 0;
  }

  /** A phone that joins again is the same device, with another token. */
  #admit(name: string, jkt: string, standing: Standing): Admission {
    const now = this.#now();
    const [known, ...doubles] = this.#devicesOf(jkt);
    for (const { deviceId } of doubles) this.#forget(deviceId);
    const deviceId = known?.deviceId ?? b64url(this.#random(ID_BYTES));
    const token = b64url(this.#random(DEVICE_TOKEN_BYTES));
    this.#devices.set(deviceId, {
      deviceId,
      name,
      role: standing.role,
      tokenHash: hashToken(token),
      jkt,
      sub: standing.sub,
      passVerified: standing.passVerified,
      passExp: standing.passExp,
      pairedAt: now,
      lastSeenAt: now,
    });
    this.#toldSeen.set(deviceId, now);
    this.#heard.set(deviceId, this.#uptime());
    this.#changed();
    return { deviceId, token, role: standing.role };
  }

  #forget(deviceId: string): void {
    this.#devices.delete(deviceId);
    this.#toldSeen.delete(deviceId);
    this.#heard.delete(deviceId);
  }

  /** A captain's phone steers for its own account only. */
  #asOfNow(device: PairedDevice): PairedDevice {
    const owner = this.#given.owner();
    const isOthers = owner !== null && device.sub !== owner;
    return isOthers ? { ...device, role: 'crew' } : device;
  }

  /** A pass that doesn't hold still pairs: the code or the captain lets a device read. */
  #standingOf(pass: string): Standing {
    const verdict = verifyPass(pass, this.#given.jwks, Math.floor(this.#now() / 1000));
    if (!verdict.ok) {
      const sub = decodeCompact(pass)?.payload.sub;
      const named = typeof sub === 'string' ? sub : null;
      return { role: 'crew', sub: named, passVerified: false, passExp: null };
    }
    const { sub, exp } = verdict.claims;
    const role = sub === this.#given.hostAccount() ? 'captain' : 'crew';
    return { role, sub, passVerified: true, passExp: exp };
  }
}

type Standing = Pick<PairedDevice, 'role' | 'sub' | 'passVerified' | 'passExp'>;

const hashToken = (token: string): string => b64url(sha256(token));

/** The key that a pass names, whether or not the pass itself holds. */
function jktOf(pass: string): string | null {
  const jkt = cnfJkt(decodeCompact(pass)?.payload.cnf);
  return typeof jkt === 'string' ? jkt : null;
}
