import { isIPv6 } from 'node:net';
import type { NmeaEndpoint } from '../../../../src/instruments/feeds/feed-records.ts';
import { membersOf } from '../../../../src/lib/unknown-values.ts';

const MAX_HOST_CHARS = 253;

export type EndpointRefusal =
  | 'emptyHost'
  | 'hostTooLong'
  | 'hostHasCredentials'
  | 'hostLooksLikeUrl'
  | 'hostHasIllegalCharacters'
  | 'portNotAnInteger'
  | 'portOutOfRange';

type EndpointResult = { ok: true; endpoint: NmeaEndpoint } | { ok: false; reason: EndpointRefusal };

/** A host and port from a page or a file. */
export function readEndpoint(value: unknown): EndpointResult {
  const given = membersOf(value);
  const host = typeof given.host === 'string' ? given.host.trim() : '';
  const port = asNumber(given.port);
  const reason = hostRefusal(host) ?? portRefusal(port);
  return reason ? { ok: false, reason } : { ok: true, endpoint: { host, port } };
}

/** Settings forms send numbers as text. */
export const asNumber = (value: unknown): number =>
  typeof value === 'string' || typeof value === 'number' ? Number(value) : Number.NaN;

function hostRefusal(host: string): EndpointRefusal | null {
  if (host === '') return 'emptyHost';
  if (host.length > MAX_HOST_CHARS) return 'hostTooLong';
  if (host.includes('@')) return 'hostHasCredentials';
  // Other than in an IPv6 address, what follows a colon is a port, or all of a URL.
  if (host.includes(':') && !isIPv6(host.replace(/^\[(.+)\]$/, '$1'))) return 'hostLooksLikeUrl';
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  if (/[\s,/?#\\\u0000-\u001f\u007f]/.test(host)) return 'hostHasIllegalCharacters';
  return null;
}

function portRefusal(port: number): EndpointRefusal | null {
  if (!Number.isInteger(port)) return 'portNotAnInteger';
  return port < 1 || port > 65_535 ? 'portOutOfRange' : null;
}
