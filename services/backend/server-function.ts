import { readdir } from 'node:fs/promises';
import type { OfflineGrant } from '../charts/offline/offline-desk.ts';
import type { TileTokens } from '../tile-tokens.ts';
import type { Accounts, TokenLives } from './accounts.ts';
import type { Call, Reply } from './call.ts';
import type { ChartIndex } from './charted/chart-index.ts';
import type { Database } from './database.ts';
import type { DevicePasses } from './device-passes.ts';

/** What server functions and storage handlers work with. */
export interface Backend {
  database: Database;
  accounts: Accounts;
  lives: TokenLives;
  tileTokens: TileTokens;
  devicePasses: DevicePasses;
  buildTags: () => Record<string, string>;
  offlineToken: (grant: OfflineGrant) => string;
  charts: () => Promise<ChartIndex>;
  log(line: string): void;
}

export type ServerFunction = (call: Call, backend: Backend) => Promise<Reply>;

/** Every file in `functions/` answers under its own name; it exports `handle`. */
export async function loadFunctions(): Promise<ReadonlyMap<string, ServerFunction>> {
  const place = new URL('./functions/', import.meta.url);
  const files = (await readdir(place)).filter((file) => /^[a-z0-9-]+\.ts$/.test(file));
  return new Map(
    await Promise.all(
      files.map(async (file): Promise<[string, ServerFunction]> => {
        const module: { handle?: unknown } = await import(new URL(file, place).href);
        if (!isFunction(module.handle)) throw new Error(`functions/${file} exports no "handle"`);
        return [file.replace(/\.ts$/, ''), module.handle];
      }),
    ),
  );
}

function isFunction(value: unknown): value is ServerFunction {
  return typeof value === 'function';
}
