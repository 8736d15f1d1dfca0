import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import type { Plugin, ResolvedConfig } from 'vite';
import { isRecord } from '../src/lib/unknown-values.ts';

/** Lets the pages count the cells of this site's own charts, in the file that the setting names. */
export function cellCounts(): Plugin {
  let config: ResolvedConfig;
  return {
    name: 'cell-counts',
    enforce: 'pre',
    configResolved(resolved) {
      config = resolved;
    },
    load(id) {
      const file = config.env.SITE_CELL_COUNTS?.trim();
      if (!file || !id.endsWith('/live-charts/cell-counts.json')) return null;
      return JSON.stringify({ territories: [], ...readCounts(resolve(config.root, file)) });
    },
  };
}

function readCounts(file: string): object {
  try {
    const counts: unknown = JSON.parse(readFileSync(file, 'utf8'));
    if (isRecord(counts) && isRecord(counts.bands)) return counts;
  } catch {
    // Said below.
  }
  throw new Error(`SITE_CELL_COUNTS names ${file}, which is no count of cells.`);
}
