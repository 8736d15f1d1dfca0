const KNOWN_CODES = [
  'signup_disabled',
  'user_banned',
  'provider_email_needs_verification',
] as const;

/** Why a provider sent somebody back without a sign-in. */
export interface ProviderError {
  code: (typeof KNOWN_CODES)[number] | 'other';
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
    code: classifyProviderError(code, description),
    description: description?.trim() || null,
  };
}

export function classifyProviderError(
  code: string | null,
  description: string | null,
): ProviderError['code'] {
  const known = KNOWN_CODES.find((candidate) => candidate === code);
  if (known) return known;
  const closed = /sign\s?ups?\s+(are\s+)?(not\s+allowed|disabled)/i;
  return !code && closed.test(description ?? '') ? 'signup_disabled' : 'other';
}
