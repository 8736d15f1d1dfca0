import { createPrivateKey, generateKeyPairSync, type KeyObject, randomUUID } from 'node:crypto';
import * as v from 'valibot';
import { finite, readerOf } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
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
const HUB_IDENTITY = v.object({
  v: v.literal(IDENTITY_VERSION),
  hubId: v.pipe(
    v.string(),
    v.check((id) => isCrockford(id, HUB_ID_LENGTH)),
  ),
  name: v.string(),
  /** The Signal K id of the boat. */
  self: v.pipe(v.string(), v.regex(/^vessels\.urn:mrn:signalk:uuid:[0-9a-f-]{36}$/)),
  keyPem: v.string(),
  certPem: v.string(),
  pin: v.string(),
  port: v.pipe(finite, v.integer(), v.minValue(0), v.maxValue(65_535)),
  createdAt: finite,
});

export type HubIdentity = v.InferOutput<typeof HUB_IDENTITY>;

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

/** What another release keeps in the file stays there. */
const readIdentity = readerOf(v.looseObject(HUB_IDENTITY.entries));

/** Null for whatever isn't a whole identity whose pin belongs to its key. */
export function parseIdentity(text: string | null): HubIdentity | null {
  const identity = readIdentity(parseJson(text));
  return identity && pinOf(identity.keyPem) === identity.pin ? identity : null;
}

/** Null for a text that holds no key. */
function pinOf(keyPem: string): string | null {
  try {
    return spkiPin(createPrivateKey(keyPem));
  } catch {
    return null;
  }
}
