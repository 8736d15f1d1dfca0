import { isIPv6 } from 'node:net';
import * as v from 'valibot';
import type { NmeaEndpoint } from '../../../../src/instruments/feeds/feed-records.ts';
import { numberOrText, type Refused, readOrRefuse, trimmedText } from './read-or-refuse.ts';

/** A host and port that can be set. */
export const endpoint = {
  host: v.pipe(
    trimmedText,
    v.nonEmpty('emptyHost'),
    v.maxLength(253, 'hostTooLong'),
    v.excludes('@', 'hostHasCredentials'),
    // Other than in an IPv6 address, what follows a colon is a port, or all of a URL.
    v.check(
      (host) => !host.includes(':') || isIPv6(host.replace(/^\[(.+)\]$/, '$1')),
      'hostLooksLikeUrl',
    ),
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
    v.regex(/^[^\s,/?#\\\u0000-\u001f\u007f]*$/, 'hostHasIllegalCharacters'),
  ),
  port: v.pipe(
    numberOrText,
    v.integer('portNotAnInteger'),
    v.minValue(1, 'portOutOfRange'),
    v.maxValue(65_535, 'portOutOfRange'),
  ),
};

export function readEndpoint(value: unknown): { ok: true; endpoint: NmeaEndpoint } | Refused {
  const result = readOrRefuse(v.object(endpoint), value);
  return result.ok ? { ok: true, endpoint: result.read } : result;
}
