const SECRETS: readonly [what: string, form: RegExp][] = [
  ['a private key', /-----BEGIN [A-Z ]*PRIVATE KEY-----\s*[A-Za-z0-9+/]{40}/],
  ['a GitHub token', /\b(gh[opsu]_[A-Za-z0-9]{36}|github_pat_\w{60})/],
  ['a secret key of the backend', /\bsb_secret_[\w-]{20}/],
  ['a cloud access key', /\bAKIA[A-Z0-9]{16}\b/],
];

const SIGNED_TOKEN = /\beyJ[\w-]+\.(eyJ[\w-]+)\.[\w-]+/g;

/** What a published text gives away; null for one that holds no secret of a known form. */
export function findCredential(text: string): string | null {
  const known = SECRETS.find(([, form]) => form.test(text));
  if (known) return known[0];
  const opensAll = [...text.matchAll(SIGNED_TOKEN)].some(([, payload]) =>
    Buffer.from(payload!, 'base64url').toString().includes('"service_role"'),
  );
  return opensAll ? "the backend's service key" : null;
}
