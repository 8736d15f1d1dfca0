/*
 * Checks how the two backend settings, address and public key, become a configuration. It covers
 * three cases: both settings usable, a key with too much power, and a missing key. The keys are
 * made up from claims, since only their middle part is read.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { configureBackend } from './backend-client.ts';
import { createIdbKeyValue } from './idb-key-value.ts';
import { createMirroredStorage } from './session-storage.ts';

const storage = createMirroredStorage(null, createIdbKeyValue(undefined));
/**
 * Shaped like a JWT: header, claims, signature. The outer parts are dummies because the role is
 * read from the claims without checking a signature.
 */
const keyOf = (claims: object) =>
  `h.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.s`;

afterEach(() => vi.restoreAllMocks());

it('gives a build with both settings a client and one slash in every base', () => {
  const key = keyOf({ role: 'anon' });
  // Both trailing slashes are cut before the paths are added, so no base holds a double slash.
  const backend = configureBackend('https://b.example//', key, storage);
  expect(backend).toMatchObject({
    mirlAuthConfigured: true,
    mirlRestUrl: 'https://b.example/rest/v1/',
    mirlFunctionsUrl: 'https://b.example/functions/v1/',
    mirlAnonKey: key,
  });
  expect(backend.mirlClient).not.toBeNull();
});

it('refuses a key that opens the whole backend, and says which setting holds it', () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The claims are chosen so that their text holds "-" and "_", which plain base64 does not know.
  const key = keyOf({ role: 'service_role', x: '~~~???>>>ÿÿÿ' });
  // Guards the test itself: without both characters in the key, the translation to plain base64
  // would go unchecked.
  expect(key).toMatch(/-.*_|_.*-/);
  // "Configured" says only that both settings are filled in, so it stays true here. The client and
  // the key are what is withheld.
  expect(configureBackend('https://b.example', key, storage)).toMatchObject({
    mirlAuthConfigured: true,
    mirlRestUrl: 'https://b.example/rest/v1/',
    mirlClient: null,
    mirlAnonKey: null,
  });
  expect(complaint).toHaveBeenCalledWith(
    '[mirl-auth] MIRL_SUPABASE_ANON_KEY is a service_role key. Refusing to build a client. Use the anon/publishable key.',
  );
});

it('is quietly absent from a build without settings', () => {
  const complaint = vi.spyOn(console, 'error');
  // Compares by position: the flag, the REST base, the functions base, the client and the key, in
  // the order in which the configuration lists them.
  expect(Object.values(configureBackend('https://b.example', '', storage))).toEqual([
    false,
    null,
    null,
    null,
    null,
  ]);
  expect(complaint).not.toHaveBeenCalled();
});
