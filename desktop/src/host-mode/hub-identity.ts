import { createPrivateKey, generateKeyPairSync, type KeyObject, randomUUID } from 'node:crypto';
import { isFiniteNumber, isRecord, parseJson } from '../../../src/lib/unknown-values.ts';
import { selfSignedCertificate } from '../../../src/node/certificate.ts';
import { spkiPin } from './hub-cert.ts';
import { crockfordFromRandomBytes, isCrockford } from './hub-encoding.ts';

const IDENTITY_VERSION = 1;
export const HUB_ID_LENGTH = 26;
export const DEFAULT_HUB_PORT = 7347;
const CERT_LIFETIME_YEARS = 10;
const SERIAL_BYTES = 16;
const DAY_MS = 86_400_000;
const BOAT_ID = 'vessels.urn:mrn:signalk:uuid:';

/** What paired phones know this computer by. Its key and certificate never change. */
export interface HubIdentity {
  v: 1;
  hubId: string;
  name: string;
  /** The Signal K id of the boat. */
  self: string;
  keyPem: string;
  certPem: string;
  pin: string;
  port: number;
  createdAt: number;
}

export interface IdentityOptions {
  now: number;
  random(count: number): Uint8Array;
  port?: number;
}

export function createHubIdentity({
  now,
  random,
  port = DEFAULT_HUB_PORT,
}: IdentityOptions): HubIdentity {
  const hubId = crockfordFromRandomBytes(random(HUB_ID_LENGTH));
  const key = generateHubKey();
  const notBefore = new Date(now - DAY_MS);
  const notAfter = new Date(notBefore);
  notAfter.setUTCFullYear(notAfter.getUTCFullYear() + CERT_LIFETIME_YEARS);
  const certificate = selfSignedCertificate({
    key,
    commonName: `DUDAriva Host ${hubId}`,
    serial: random(SERIAL_BYTES),
    notBefore,
    notAfter,
  });
  return {
    v: IDENTITY_VERSION,
    hubId,
    name: defaultHostName(hubId),
    self: `${BOAT_ID}${randomUUID()}`,
    keyPem: String(key.export({ type: 'pkcs8', format: 'pem' })),
    certPem: certificate.pem,
    pin: spkiPin(key),
    port,
    createdAt: now,
  };
}

const generateHubKey = (): KeyObject =>
  generateKeyPairSync('ec', { namedCurve: 'prime256v1' }).privateKey;

export const defaultHostName = (hubId: string): string => `DUDAriva Host · ${hubId.slice(-4)}`;

export const serializeIdentity = (identity: HubIdentity): string => JSON.stringify(identity);

export const withPort = (identity: HubIdentity, port: number): HubIdentity => ({
  ...identity,
  port,
});

/** Null for whatever isn't a whole identity whose pin belongs to its key. */
export function parseIdentity(text: string | null): HubIdentity | null {
  const value = parseJson(text);
  return isIdentity(value) && pinOf(value.keyPem) === value.pin ? value : null;
}

function isIdentity(value: unknown): value is HubIdentity {
  if (!isRecord(value) || value.v !== IDENTITY_VERSION) return false;
  const { hubId, name, self, keyPem, certPem, pin, port, createdAt } = value;
  return (
    typeof hubId === 'string' &&
    isCrockford(hubId, HUB_ID_LENGTH) &&
    typeof self === 'string' &&
    self.startsWith(BOAT_ID) &&
    /^[0-9a-f-]{36}$/.test(self.slice(BOAT_ID.length)) &&
    [name, keyPem, certPem, pin].every((member) => typeof member === 'string') &&
    Number.isInteger(port) &&
    Number(port) >= 0 &&
    Number(port) <= 65_535 &&
    isFiniteNumber(createdAt)
  );
}

/** Null for a text that holds no key. */
function pinOf(keyPem: string): string | null {
  try {
    return spkiPin(createPrivateKey(keyPem));
  } catch {
    return null;
  }
}
