/** Settings fixed when the client is built. The values of a public release come from its build. */
const env = import.meta.env as Record<string, string | undefined>;

const text = (name: string, fallback = ''): string => (env[name] ?? fallback).trim();

export const BUILD_SETTINGS = {
  backendUrl: text('MIRL_SUPABASE_URL'),
  backendAnonKey: text('MIRL_SUPABASE_ANON_KEY'),
  siteOrigin: text('SITE_ORIGIN', 'https://dudariva.example').replace(/\/+$/, ''),
  /** "public" marks a build that never uses the staging tile service. */
  siteKind: text('SITE_KIND', 'public'),
  tileWorkerBase: text('TILE_WORKER_BASE'),
  offlineBaseUrl: text('OFFLINE_BASE_URL').replace(/\/+$/, ''),
} as const;
