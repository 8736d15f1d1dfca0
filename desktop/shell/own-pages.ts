import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { contentType, resolveAsset } from '../../src/node/served-files.ts';
import { compiledPlace } from './compiled-script.ts';

export const OWN_PAGES = fileURLToPath(new URL('../_desktop', import.meta.url));
const TOKENS = fileURLToPath(new URL('../../src/site/ui/tokens.css', import.meta.url));

export interface OwnFile {
  type: string;
  body: string | Uint8Array;
}

/** A file of the desktop's own pages, which wear the site's design tokens. */
export async function ownPage(path: string, pages = OWN_PAGES): Promise<OwnFile | null> {
  const file =
    path === '/tokens.css'
      ? TOKENS
      : (resolveAsset(pages, path) ?? resolveAsset(compiledPlace(pages), path));
  return file === null ? null : { type: contentType(file), body: await readFile(file) };
}
