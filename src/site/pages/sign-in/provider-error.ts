const KNOWN_CODES = [
  'signup_disabled',
  'user_banned',
  'provider_email_needs_verification',
  'otp_expired',
  'access_denied',
] as const;

/** Why a provider sent somebody back without a sign-in. */
export interface ProviderError {
  code: (typeof KNOWN_CODES)[number] | 'other';
  /** Anybody can put any words into a link, so it is never shown. */
  description: string | null;
}

/** Providers put the error into the query or into the fragment. */
export function parseProviderError(url: string): ProviderError | null {
  if (!URL.canParse(url)) return null;
  const { searchParams, hash } = new URL(url);
  const fragment = new URLSearchParams(hash.slice(1));
  const read = (name: string) => searchParams.get(name) || fragment.get(name) || null;
  const code = read('error_code');
  const description = read('error_description');
  if (!read('error') && !code && !description) return null;
  return {
    code: classifyProviderError(code, description, read('error')),
    description: description?.trim() || null,
  };
}

export function classifyProviderError(
  code: string | null,
  description: string | null,
  error: string | null = null,
): ProviderError['code'] {
  const known = KNOWN_CODES.find((candidate) => candidate === code);
  if (known) return known;
  const closed = /sign\s?ups?\s+(are\s+)?(not\s+allowed|disabled)/i;
  if (code) return 'other';
  if (closed.test(description ?? '')) return 'signup_disabled';
  return error === 'access_denied' ? 'access_denied' : 'other';
}
