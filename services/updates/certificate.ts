import { generateKeyPairSync, randomBytes, X509Certificate } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { selfSignedCertificate } from '../../src/node/certificate.ts';

const DAY_MS = 86_400_000;

/** A server's private key and its certificate. */
export interface Identity {
  key: string;
  certificate: string;
}

export function newIdentity(): Identity {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const { pem: certificate } = selfSignedCertificate({
    key: privateKey,
    commonName: 'localhost',
    serial: randomBytes(16),
    notBefore: new Date(Date.now() - DAY_MS),
    notAfter: new Date(Date.now() + 3650 * DAY_MS),
  });
  return { key: String(privateKey.export({ type: 'pkcs8', format: 'pem' })), certificate };
}

/** Made when it is first asked for: applications that were packaged to trust it go on doing so. */
export function keptIdentity(file: string): Identity {
  const kept = readIdentity(file);
  if (kept) return kept;
  const made = newIdentity();
  mkdirSync(dirname(file), { recursive: true });
  const draft = `${file}.${process.pid}`;
  writeFileSync(draft, made.key + made.certificate, { mode: 0o600 });
  renameSync(draft, file);
  return made;
}

/** Null as well for one that a full disk cut short. */
function readIdentity(file: string): Identity | null {
  try {
    const text = readFileSync(file, 'utf8');
    const at = text.indexOf('-----BEGIN CERTIFICATE-----');
    const identity = { key: text.slice(0, at), certificate: text.slice(at) };
    return new X509Certificate(identity.certificate) && identity;
  } catch {
    return null;
  }
}
