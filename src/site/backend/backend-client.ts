import { GoTrueClient } from '@supabase/auth-js';
import { PostgrestClient } from '@supabase/postgrest-js';
import { bringsWebPage } from '../../lib/web-page.ts';
import { withinMs } from '../../lib/within-ms.ts';
import { AUTH_STORAGE_KEY, type MirroredStorage } from './session-storage.ts';
import { type StorageBucket, storageBucket } from './storage-bucket.ts';

/** The hosted backend, as far as the client speaks to it: who is signed in, the tables, the files. */
export interface BackendClient {
  auth: GoTrueClient;
  from: PostgrestClient['from'];
  bucket(name: string): StorageBucket;
}

export type BackendConfiguration = {
  mirlAuthConfigured: boolean;
  /** Tables are addressed as this base followed by the table's name and its filters. */
  mirlRestUrl: string | null;
  /** Server functions are addressed as this base followed by the function's name. */
  mirlFunctionsUrl: string | null;
  mirlClient: BackendClient | null;
  mirlAnonKey: string | null;
};

export function configureBackend(
  url: string,
  anonKey: string,
  storage: MirroredStorage,
): BackendConfiguration {
  const configured = url !== '' && anonKey !== '';
  const base = withoutEndSlash(url);
  const client = configured ? createMirlClient(url, anonKey, storage) : null;
  return {
    mirlAuthConfigured: configured,
    mirlRestUrl: configured ? `${base}/rest/v1/` : null,
    mirlFunctionsUrl: configured ? `${base}/functions/v1/` : null,
    mirlClient: client,
    mirlAnonKey: client ? anonKey : null,
  };
}

/** Null for a key that opens the whole backend: such a key must never reach a page. */
export function createMirlClient(
  url: string,
  anonKey: string,
  storage: MirroredStorage,
): BackendClient | null {
  if (isServiceRoleKey(anonKey)) {
    console.error(
      '[mirl-auth] MIRL_SUPABASE_ANON_KEY is a service_role key. Refusing to build a client. Use the anon/publishable key.',
    );
    return null;
  }
  const base = withoutEndSlash(url);
  const auth = new GoTrueClient({
    url: `${base}/auth/v1`,
    headers: { apikey: anonKey, Authorization: `Bearer ${anonKey}` },
    persistSession: true,
    autoRefreshToken: true,
    detectSessionInUrl: true,
    flowType: 'pkce',
    storageKey: AUTH_STORAGE_KEY,
    storage,
    fetch: fetchByOwnClock,
  });
  const asUser: typeof fetch = async (address, request) => {
    const { data } = await auth.getSession();
    const headers = new Headers(request?.headers);
    headers.set('apikey', anonKey);
    headers.set('Authorization', `Bearer ${data.session?.access_token ?? anonKey}`);
    const answer = await fetch(address, { ...request, headers });
    // Its text would be shown as the backend's word on why something failed.
    if (answer.ok && bringsWebPage(answer))
      throw new TypeError('A login page of this network answered');
    return answer;
  };
  const tables = new PostgrestClient(`${base}/rest/v1`, { fetch: asUser });
  return {
    auth,
    from: tables.from.bind(tables),
    bucket: (name) => storageBucket(`${base}/storage/v1`, name, asUser),
  };
}

/** Less than a page waits for a sign-out; then it forgets the session by itself. */
const LOGOUT_WAIT_MS = 2_500;

/** The client takes it for a dead line, and goes on with the session that it has. */
const noAnswer = () => new Response(null, { status: 503 });

/**
 * A session says when it ends by the server's clock, and is held against the device's: one that is fast
 * would have it renewed all the time. Without that time its end is reckoned from now and its length.
 */
const fetchByOwnClock: typeof fetch = async (address, request) => {
  const url = String(address);
  const asked = fetch(address, request);
  // Answered late, the client would sign out whoever is here by then.
  const answer = await (url.includes('/logout')
    ? withinMs(LOGOUT_WAIT_MS, asked, noAnswer)
    : asked);
  const isRenewal = url.includes('grant_type=refresh_token');
  // Nobody has judged the session: the service is too busy, or a network's login page stands before it.
  if (isRenewal && (answer.status === 429 || (!answer.ok && bringsWebPage(answer))))
    return noAnswer();
  const content: unknown = answer.ok
    ? await answer
        .clone()
        .json()
        .catch(() => null)
    : null;
  if (typeof content !== 'object' || !content || !('expires_in' in content)) return answer;
  return Response.json({ ...content, expires_at: undefined }, { status: answer.status });
};

const withoutEndSlash = (url: string): string => url.replace(/\/+$/, '');

export function isServiceRoleKey(key: string): boolean {
  try {
    const payload = (key.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/');
    const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0));
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return (
      typeof claims === 'object' &&
      claims !== null &&
      'role' in claims &&
      claims.role === 'service_role'
    );
  } catch {
    return false;
  }
}
