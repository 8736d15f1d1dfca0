import { createPrivateKey, randomBytes, X509Certificate } from 'node:crypto';
import { expect, it } from 'vitest';
import { selfSignedCertificate, spkiDer } from '../../../src/node/certificate.ts';
import { spkiPin } from './hub-cert.ts';
import { b64url, sha256 } from './hub-encoding.ts';
import {
  createHubIdentity,
  type HubIdentity,
  parseIdentity,
  serializeIdentity,
} from './hub-identity.ts';
import { p256Key } from './phone.fixture.ts';

const identity = createHubIdentity({ now: Date.UTC(2028, 1, 29, 12), random: randomBytes });

it('makes a certificate that carries the pinned key and serves as a server only', () => {
  const certificate = new X509Certificate(identity.certPem);
  const spki = certificate.publicKey.export({ type: 'spki', format: 'der' });
  expect(b64url(sha256(spki))).toBe(identity.pin);
  expect(certificate.verify(certificate.publicKey)).toBe(true);
  expect(certificate.subject).toBe(`CN=DUDAriva Host ${identity.hubId}`);
  expect(certificate.issuer).toBe(certificate.subject);
  expect(certificate.ca).toBe(false);
  expect(certificate.keyUsage).toEqual(['1.3.6.1.5.5.7.3.1']);
  expect(new Date(certificate.validFrom)).toEqual(new Date('2028-02-28T12:00:00Z'));
  expect(new Date(certificate.validTo)).toEqual(new Date('2038-02-28T12:00:00Z'));
  const extensions =
    'a3353033300c0603551d130101ff04023000300e0603551d0f0101ff040403020780' +
    '30130603551d25040c300a06082b06010505070301';
  expect(certificate.raw.toString('hex')).toContain(extensions);
});

it('writes serials as positive numbers in their shortest form, and dates from 2050 with the whole year', () => {
  const { key } = p256Key();
  const made = (serial: number[]) =>
    selfSignedCertificate({
      key,
      commonName: 'x',
      serial: Uint8Array.from(serial),
      notBefore: new Date('2049-12-31T23:59:59Z'),
      notAfter: new Date('2050-01-01T00:00:00Z'),
    }).der.toString('latin1');
  expect(made([0x80, 0x90, 1])).toContain('\xa0\x03\x02\x01\x02\x02\x03\x00\x90\x01');
  expect(made([0x80, 0x00])).toContain('\xa0\x03\x02\x01\x02\x02\x01\x00');
  expect(made([1])).toContain('\x17\x0d491231235959Z\x18\x0f20500101000000Z');
  expect(spkiPin(key)).toBe(b64url(sha256(spkiDer(key))));
});

it('reads back what it wrote, and nothing that was changed', () => {
  expect(parseIdentity(serializeIdentity(identity))).toEqual(identity);
  const changed: Partial<Record<keyof HubIdentity, unknown>>[] = [
    { pin: `A${identity.pin.slice(1, -1)}A` },
    { keyPem: identity.keyPem.slice(0, 80) },
    { hubId: identity.hubId.slice(1) },
    { hubId: `l${identity.hubId.slice(1)}` },
    { self: identity.self.replace(/.$/, 'A') },
    { port: 65_536 },
    { port: 80.5 },
    { v: 2 },
  ];
  for (const change of changed) {
    expect(parseIdentity(JSON.stringify({ ...identity, ...change })), JSON.stringify(change)).toBe(
      null,
    );
  }
  expect(createPrivateKey(identity.keyPem).asymmetricKeyType).toBe('ec');
  expect(parseIdentity(null)).toBe(null);
});
