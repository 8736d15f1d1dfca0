import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { vi } from 'vitest';
import { WebSocket } from 'ws';
import type { ChartedFeature } from '../charts/charted-features.ts';
import { TileTokens } from '../tile-tokens.ts';
import { Database } from './database.ts';
import { linksInNewestMail, startBackend } from './index.ts';

// Never connected, but the client insists on having one.
vi.stubGlobal('WebSocket', WebSocket);

export const SITE = 'http://localhost:4180';
export const PASSWORD = 'sea-room 7';
export const TILE_TOKENS = new TileTokens(Buffer.alloc(32, 7));

/** A backend of its own for one test file, with a schema beside the real one, and charts. */
export async function startTrial(schema = '', charted: readonly ChartedFeature[] = []) {
  const dataDir = await mkdtemp(join(tmpdir(), 'backend-'));
  const log: string[] = [];
  if (schema) {
    const database = await Database.open(join(dataDir, 'backend', 'database'), () => {});
    await database.own((sql) => sql.exec(schema));
    await database.close();
  }
  const backend = await startBackend({
    port: 0,
    dataDir,
    siteOrigin: SITE,
    desktopOrigins: ['http://dudariva.localhost'],
    tileTokens: TILE_TOKENS,
    buildTags: () => ({ NOAA_ENC: 'enc-1', ZAVO_LAND: 'land-1' }),
    offlineToken: ({ regions }) => `may take ${regions.join()}`,
    async *chartedFeatures() {
      yield* charted;
    },
    log: (line) => log.push(line),
  });
  const client = () => newClient(backend.url, backend.anonKey);
  return {
    ...backend,
    dataDir,
    log,
    client,
    /** Asks the database past every rule, as the backend itself. */
    async sql(text: string, ...values: unknown[]): Promise<Record<string, unknown>[]> {
      const order = { method: 'POST', body: JSON.stringify({ text, values }) };
      const answer = await fetch(`${backend.url}/__control/sql`, order);
      if (!answer.ok) throw new Error(await answer.text());
      return answer.json();
    },
    /** Signs up, follows the letter's link and exchanges its code, as a page does. */
    async member(email: string): Promise<SupabaseClient> {
      const member = client();
      const { error } = await member.auth.signUp({ email, password: PASSWORD });
      if (error) throw error;
      const [link] = await linksInNewestMail(dataDir, email);
      const { error: refused } = await member.auth.exchangeCodeForSession(await codeBehind(link!));
      if (refused) throw refused;
      return member;
    },
    async end() {
      await backend.close();
      await rm(dataDir, { recursive: true });
    },
  };
}

/** Follows a link as a browser does, as far as the page that it leads to. */
export async function follow(link: string, init?: RequestInit): Promise<URL> {
  const answer = await fetch(link, { redirect: 'manual', ...init });
  return new URL(answer.headers.get('location') ?? `about:blank?status=${answer.status}`);
}

export async function codeBehind(link: string): Promise<string> {
  return (await follow(link)).searchParams.get('code') ?? '';
}

function newClient(url: string, anonKey: string): SupabaseClient {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  return createClient(url, anonKey, {
    auth: { storage, flowType: 'pkce', autoRefreshToken: false, storageKey: 'trial' },
  });
}
