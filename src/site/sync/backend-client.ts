import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { AUTH_STORAGE_KEY, type MirroredStorage } from './session-storage.ts';

export type BackendConfiguration = {
  mirlAuthConfigured: boolean;
  /** Tables are addressed as this base followed by the table's name and its filters. */
  mirlRestUrl: string | null;
  /** Server functions are addressed as this base followed by the function's name. */
  mirlFunctionsUrl: string | null;
  mirlClient: SupabaseClient | null;
  mirlAnonKey: string | null;
};

export function configureBackend(
  url: string,
  anonKey: string,
  storage: MirroredStorage,
): BackendConfiguration {
  const configured = url !== '' && anonKey !== '';
  const base = url.replace(/\/+$/, '');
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
): SupabaseClient | null {
  if (isServiceRoleKey(anonKey)) {
    console.error(
      '[mirl-auth] MIRL_SUPABASE_ANON_KEY is a service_role key. Refusing to build a client. Use the anon/publishable key.',
    );
    return null;
  }
  return createClient(url, anonKey, {
    auth: {
      persistSession: true,
      autoRefreshToken: true,
      detectSessionInUrl: true,
      flowType: 'pkce',
      storageKey: AUTH_STORAGE_KEY,
      storage,
    },
  });
}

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
