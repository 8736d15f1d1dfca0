/*
 * These tests hold the rules for pages to account through the plain functions that decide them,
 * without a window or a session: which sockets may open, who may have the position, which answers
 * get their headers changed, and which addresses begin a sign-in.
 */
import { expect, it } from 'vitest';
import { corsFixup } from '../chart-store/r2-cors.ts';
import { permissionCheckAllowed } from '../pages/permissions.ts';
import { signalKSocketDecision } from '../pages/signalk-gate.ts';
import { isOAuthStart } from './window-rules.ts';

const ORIGIN = 'app://dudariva';

// Host, port and path must match. Capitals in the host and a query don't matter, but a missing
// port counts as another port, and a name and password in the address are refused.
it.each([
  ['ws://Boat.local:3000/signalk/v1/stream?subscribe=self', 'allow'],
  ['ws://boat.local:3000/signalk/v1/api', 'cancel'],
  ['ws://boat.local:3001/signalk/v1/stream', 'cancel'],
  ['ws://boat.local/signalk/v1/stream', 'cancel'],
  ['ws://me:secret@boat.local:3000/signalk/v1/stream', 'cancel'],
  ['ws://127.0.0.1:3000/signalk/v1/stream', 'cancel'],
  ['not an address', 'cancel'],
])('%s: %s for the chosen Signal K server', (address, decision) => {
  expect(signalKSocketDecision(address, { host: 'boat.local', port: 3000 })).toBe(decision);
  // With no server chosen, even the matching address is refused.
  expect(signalKSocketDecision(address, null)).toBe('cancel');
});

it('lets only its own pages know where the boat is', () => {
  expect(permissionCheckAllowed('geolocation', `${ORIGIN}/`, ORIGIN)).toBe(true);
  expect(permissionCheckAllowed('geolocation', 'https://example.org', ORIGIN)).toBe(false);
  expect(permissionCheckAllowed('geolocation', '', ORIGIN)).toBe(false);
  expect(permissionCheckAllowed('notifications', ORIGIN, ORIGIN)).toBe(false);
});

// The answer given is a 403, which shows that the headers are added to failures too.
it('makes the answers of pack hosts readable, and no others', () => {
  const fix = (address: string, method: string, headers = {}) =>
    corsFixup({ address, method, headers, statusLine: 'HTTP/1.1 403 No' }, ORIGIN, [
      '*.packs.test',
    ]);
  const pack = 'https://a.packs.test/region.pmtiles';
  expect(fix(pack, 'get', { ETag: ['"1"'] })?.headers).toEqual({
    ETag: ['"1"'],
    'Access-Control-Allow-Origin': [ORIGIN],
    'Access-Control-Expose-Headers': ['Content-Range, Content-Length, ETag, Accept-Ranges'],
  });
  // A browser takes a preflight only with a successful status, hence the 204 in place of the 403.
  expect(fix(pack, 'OPTIONS')).toMatchObject({
    statusLine: 'HTTP/1.1 204 No Content',
    headers: { 'Access-Control-Allow-Headers': ['range'] },
  });
  // An answer that already allows an origin is left alone, however the header's name is written.
  expect(fix(pack, 'GET', { 'access-control-allow-origin': ['*'] })).toBeNull();
  // The pattern asks for a name before "packs.test", and the host must end there.
  expect(fix('https://packs.test/region.pmtiles', 'GET')).toBeNull();
  expect(fix('https://a.packs.test.example.org/', 'GET')).toBeNull();
});

// The second address differs by one letter, which the word boundary in the pattern catches.
it('knows the beginning of a sign-in with a provider', () => {
  expect(isOAuthStart('https://backend.test/auth/v1/authorize?provider=google')).toBe(true);
  expect(isOAuthStart('https://backend.test/auth/v1/authorized')).toBe(false);
});
