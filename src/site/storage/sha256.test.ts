import { createHash, randomBytes } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { Sha256 } from './sha256.ts';

const expected = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

describe('Sha256', () => {
  it('agrees with the platform at every length around the padding edges', () => {
    const bytes = randomBytes(200);
    for (let length = 0; length <= bytes.length; length++) {
      const message = bytes.subarray(0, length);
      expect(new Sha256().update(message).hex(), `${length} bytes`).toBe(expected(message));
    }
  });

  it('does not care how the bytes were split', () => {
    const bytes = randomBytes(1_000_000);
    const hasher = new Sha256();
    for (let at = 0, step = 1; at < bytes.length; at += step, step = (step * 7) % 4099) {
      hasher.update(bytes.subarray(at, at + step));
    }
    expect(hasher.hex()).toBe(expected(bytes));
  });

  it('is spent after its digest', () => {
    const hasher = new Sha256();
    hasher.hex();
    expect(() => hasher.hex()).toThrow('Sha256: hex() called twice');
    expect(() => hasher.update(new Uint8Array(1))).toThrow('Sha256: update after hex()');
  });
});
