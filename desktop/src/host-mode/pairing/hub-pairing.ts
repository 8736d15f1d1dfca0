import { randomBytes, timingSafeEqual } from 'node:crypto';
import * as v from 'valibot';
import { Listeners } from '../../../../src/lib/listeners.ts';
import { readerOf, record } from '../../../../src/lib/schema.ts';
import { membersOf } from '../../../../src/lib/unknown-values.ts';
import { bytesOf, crockfordFromRandomBytes, isCrockford } from '../hub-encoding.ts';
import { senderOf } from '../networks/hub-addresses.ts';
import { cleanDeviceName } from './device-name.ts';
import { cnfJkt, type PassKeys, verifyPass } from './device-pass.ts';
import { decodeCompact } from './hub-jws.ts';
import {
  JOIN_REQUEST_LIFETIME_S,
  JoinRequests,
  NONCE_BYTES,
  type PendingRequest,
} from './join-requests.ts';
import { type Admission, KnownDevices, type Standing } from './known-devices.ts';
import { verifyProof } from './pair-proof.ts';
import type { PairedDevice } from './paired-device.ts';
import { PairingLock } from './pairing-lock.ts';
import { CHALLENGE_LIFETIME_S, ProofChallenges } from './proof-challenges.ts';

const PAIRING_CODE_LENGTH = 20;
export const PAIRING_CODE_LIFETIME_S = 600;

export type PairingFailure =
  | { status: 400; error: 'bad_request' }
  | { status: 401; error: 'bad_code' }
  | { status: 403; error: 'bad_proof' }
  | { status: 409; error: 'hub_full' }
  | { status: 410; error: 'request_expired' }
  | { status: 423; error: 'locked'; retryAfterS: number };

export type PairingResult<Value> = { ok: true; value: Value } | { ok: false; fail: PairingFailure };

export type PairRequestAnswer =
  { state: 'pending' } | { state: 'denied' } | ({ state: 'approved' } & Admission);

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
  secondsLeft: number;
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
  readonly #requests: JoinRequests;
  readonly #devices: KnownDevices;
  readonly #listeners = new Listeners();
  #code: { code: string; endsAt: number } | null = null;

  constructor(given: PairingDependencies) {
    this.#given = given;
    this.#now = given.now ?? Date.now;
    this.#uptime = given.uptime ?? (() => performance.now());
    this.#random = given.random ?? randomBytes;
    this.#challenges = new ProofChallenges(this.#random);
    this.#requests = new JoinRequests(this.#uptime, this.#random);
    this.#devices = new KnownDevices({
      owner: () => given.owner(),
      now: this.#now,
      uptime: this.#uptime,
      random: this.#random,
      changed: () => this.#changed(),
    });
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
    if (!this.#devices.hasRoomFor(passJkt)) return HUB_FULL;
    return done(this.#devices.admit(name, passJkt, this.#standingOf(pass)));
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
    if (!this.#devices.hasRoomFor(passJkt)) return HUB_FULL;
    const from = { address, sender: senderOf(address) };
    const waitMs = this.#requests.waitMs(from);
    if (waitMs !== null) return lockedFor(waitMs);
    const { requestId, hubNonce } = this.#requests.add({
      ...from,
      deviceName: name,
      pass,
      passJkt,
      clientCommit: commitment,
    });
    this.#changed();
    return done({ requestId, hubNonce, expiresIn: JOIN_REQUEST_LIFETIME_S });
  }

  reveal(requestId: string, body: unknown, address: string): PairingResult<{ state: 'pending' }> {
    const request = this.#requests.live(requestId);
    if (!request) return REQUEST_EXPIRED;
    const nonce = bytesOf(membersOf(body).clientNonce, NONCE_BYTES);
    if (!nonce || request.state !== 'awaiting-reveal') return BAD_REQUEST;
    const isAsPromised = this.#requests.reveal(request, this.#given.pin, nonce);
    this.#changed();
    return isAsPromised ? done({ state: 'pending' }) : this.#counted(BAD_PROOF, address);
  }

  /** A decision is told once. */
  poll(requestId: string): PairingResult<PairRequestAnswer> {
    const request = this.#requests.live(requestId);
    if (!request) return REQUEST_EXPIRED;
    if (request.state !== 'approved' && request.state !== 'denied')
      return done({ state: 'pending' });
    this.#requests.end(request);
    return done(
      request.approved ? { state: 'approved', ...request.approved } : { state: 'denied' },
    );
  }

  /** The device that holds the token, seen now. */
  authenticate(token: string): PairedDevice | null {
    return this.#devices.authenticate(token);
  }

  device(deviceId: string): PairedDevice | null {
    return this.#devices.get(deviceId);
  }

  devices(): PairedDevice[] {
    this.#sweep();
    return this.#devices.all().map(this.#devices.asOfNow);
  }

  remove(deviceId: string): boolean {
    // Else the phone comes back by the code that it came by.
    this.#code = null;
    return this.leave(deviceId);
  }

  /** The device's own wish. */
  leave(deviceId: string): boolean {
    return this.#devices.remove(deviceId);
  }

  // What the captain decides at this computer

  /** The code that was opened last, until it is closed or has run out. */
  get code(): OpenCode | null {
    this.#sweep();
    if (!this.#code) return null;
    const { code, endsAt } = this.#code;
    return { code, secondsLeft: Math.ceil((endsAt - this.#uptime()) / 1000) };
  }

  openCode(): Pick<OpenCode, 'code'> {
    const code = crockfordFromRandomBytes(this.#random(PAIRING_CODE_LENGTH));
    this.#code = { code, endsAt: this.#uptime() + PAIRING_CODE_LIFETIME_S * 1000 };
    this.#changed();
    return { code };
  }

  closeCode(): void {
    this.#code = null;
    this.#changed();
  }

  pending(): PendingRequest[] {
    return this.#requests.pending();
  }

  /** Has phones that still wait for the captain ask again. */
  dropWaiting(): void {
    this.#requests.dropWaiting();
    this.#changed();
  }

  approve(requestId: string): boolean {
    const request = this.#requests.live(requestId);
    if (request?.state !== 'pending' || !this.#devices.hasRoomFor(request.passJkt)) return false;
    const { deviceName, pass, passJkt } = request;
    request.approved = this.#devices.admit(deviceName, passJkt, {
      ...this.#standingOf(pass),
      role: 'crew',
    });
    request.state = 'approved';
    this.#lock.forgive(request.address);
    this.#changed();
    return true;
  }

  deny(requestId: string): boolean {
    const request = this.#requests.live(requestId);
    if (request?.state !== 'pending') return false;
    request.state = 'denied';
    this.#lock.decline(request.address, this.#uptime());
    this.#changed();
    return true;
  }

  /** The boat's GPS is the same phone after a restart; null for none. */
  noteGps(deviceId: string | null): void {
    this.#devices.noteGps(deviceId);
  }

  makeCaptain(deviceId: string): boolean {
    return this.#devices.makeCaptain(deviceId);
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
    return this.#devices.all();
  }

  restore(devices: readonly PairedDevice[]): void {
    this.#devices.restore(devices);
  }

  readonly subscribe = this.#listeners.add;

  #changed(): void {
    this.#listeners.tell();
  }

  /** Drops what has run out. */
  #sweep(): void {
    this.#requests.forgetOld();
    this.#devices.forgetUnseen();
    if (this.#code && this.#code.endsAt <= this.#uptime()) this.#code = null;
    this.#lock.forgetOld(this.#uptime());
  }

  #locked(address: string) {
    const leftS = this.#lock.leftS(address, this.#uptime());
    return leftS === null ? null : lockedFor(leftS * 1000);
  }

  #counted(failure: typeof BAD_CODE | typeof BAD_PROOF, address: string) {
    this.#lock.count(address, this.#uptime());
    return failure;
  }

  #isOpenCode(code: string): boolean {
    const open = this.#code;
    return (
      open !== null &&
      this.#uptime() < open.endsAt &&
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

/** The key that a pass names, whether or not the pass itself holds. */
function jktOf(pass: string): string | null {
  const jkt = cnfJkt(decodeCompact(pass)?.payload.cnf);
  return typeof jkt === 'string' ? jkt : null;
}
