import { createHash, randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const stretch = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);
const COST: ScryptOptions = { N: 2 ** 14, r: 8, p: 1 };

/** Salt and stretched password, as `scrypt$<salt>$<hash>`. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await stretch(password, salt, 32, COST);
  return `scrypt$${salt.toString('base64url')}$${hash.toString('base64url')}`;
}

/** Takes as long for an account that has no password, or doesn't exist. */
export async function passwordFits(password: string, stored: string | null): Promise<boolean> {
  const [, salt = '', hash = ''] = stored?.split('$') ?? [];
  const wanted = Buffer.from(hash, 'base64url');
  const given = await stretch(password, Buffer.from(salt, 'base64url'), 32, COST);
  return wanted.length === given.length && timingSafeEqual(given, wanted);
}

export function newSecret(): string {
  return randomBytes(32).toString('base64url');
}

/** What the database keeps in place of a secret. */
export function digestOf(secret: string): string {
  return createHash('sha256').update(secret).digest('base64url');
}

export function fitsChallenge(verifier: string, challenge: string, method: string): boolean {
  const given = Buffer.from(method.toLowerCase() === 's256' ? digestOf(verifier) : verifier);
  const wanted = Buffer.from(challenge);
  return given.length === wanted.length && timingSafeEqual(given, wanted);
}
