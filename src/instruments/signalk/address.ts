/**
 * Turns the host and port that a user typed into a server address, or into the reason for refusing
 * it. Text with a scheme is taken apart by the URL parser, text without one by patterns, and both
 * ways end in a host and port that are still text. A last step shared by both checks the
 * characters and the port range and lets the URL parser spell the host.
 */
export interface SignalKServer {
  /** As an address writes it: a lower-case name, a dotted IPv4 or a bracketed IPv6 address. */
  host: string;
  port: number;
}

export const SIGNALK_DEFAULT_PORT = 3000;
export const SIGNALK_HOST_MAX_CHARS = 253;

export type SignalKAddressRefusal =
  | 'emptyHost'
  | 'hostTooLong'
  | 'hostHasCredentials'
  | 'hostHasIllegalCharacters'
  | 'secureAddress'
  | 'notAWebAddress'
  | 'portNotAnInteger'
  | 'portOutOfRange';

export type SignalKAddressReading =
  { ok: true; server: SignalKServer } | { ok: false; reason: SignalKAddressRefusal };

type TypedAddress = { host: string; port: string };

const WITH_SCHEME = /^([a-z][a-z0-9+.-]*):\/\//i;
/**
 * The host is bracketed or free of colons, so the end of a bare `fe80::1` is not taken for a port,
 * while `[::1]:3000` splits into `[::1]` and `3000`.
 */
const HOST_AND_PORT = /^(\[[^\]]*\]|[^:[\]]*):(\d+)$/;
const BRACKETED = /^\[.+\]$/;
/** As in mailto:captain. */
const OTHER_SCHEME = /^[a-z][a-z0-9+.-]*:[^:\d]/i;
const NEVER_IN_A_HOST = /[\s,/?#\\]/;

/** Reads what the user typed; a port in the address counts before the one beside it. */
export function readSignalKAddress(typed: {
  host: string;
  port: string | number;
}): SignalKAddressReading {
  const text = typed.host.trim();
  if (text === '') return refused('emptyHost');
  if (text.length > SIGNALK_HOST_MAX_CHARS) return refused('hostTooLong');
  const scheme = WITH_SCHEME.exec(text)?.[1];
  const address = scheme
    ? readWebAddress(text, scheme.toLowerCase())
    : readHost(text, String(typed.port).trim());
  return typeof address === 'string' ? refused(address) : readServer(address);
}

const refused = (reason: SignalKAddressRefusal): SignalKAddressReading => ({ ok: false, reason });

function readWebAddress(text: string, scheme: string): TypedAddress | SignalKAddressRefusal {
  if (scheme === 'https' || scheme === 'wss') return 'secureAddress';
  if (scheme !== 'http' && scheme !== 'ws') return 'notAWebAddress';
  const url = parseUrl(text);
  if (!url) return 'hostHasIllegalCharacters';
  if (url.username || url.password) return 'hostHasCredentials';
  return { host: url.hostname, port: url.port || '80' };
}

function readHost(text: string, port: string): TypedAddress | SignalKAddressRefusal {
  if (text.includes('@')) return 'hostHasCredentials';
  const [, host, ownPort] = HOST_AND_PORT.exec(text) ?? [];
  if (host !== undefined && ownPort !== undefined) return { host, port: ownPort };
  // A colon left here belongs to another scheme or to an IPv6 address without brackets: `fe80::1`
  // is refused for its characters, `mailto:captain` as no web address.
  if (text.includes(':') && !BRACKETED.test(text))
    return OTHER_SCHEME.test(text) ? 'notAWebAddress' : 'hostHasIllegalCharacters';
  return { host: text, port };
}

function readServer({ host, port: portText }: TypedAddress): SignalKAddressReading {
  if (host === '') return refused('emptyHost');
  if (NEVER_IN_A_HOST.test(host)) return refused('hostHasIllegalCharacters');
  // Empty text is caught first because `Number('')` is 0, which would be out of range.
  const port = portText === '' ? SIGNALK_DEFAULT_PORT : Number(portText);
  if (!Number.isInteger(port)) return refused('portNotAnInteger');
  if (port < 1 || port > 65_535) return refused('portOutOfRange');
  // The port is checked before this, since one that is too large would fail the parse and be
  // blamed on the host.
  const canonicalHost = parseUrl(`ws://${host}:${port}/`)?.hostname;
  return canonicalHost
    ? { ok: true, server: { host: canonicalHost, port } }
    : refused('hostHasIllegalCharacters');
}

function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
