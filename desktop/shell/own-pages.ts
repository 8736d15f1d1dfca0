import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { contentType, resolveAsset } from '../../src/node/served-files.ts';
import { bundle } from './bundle.ts';

export const OWN_PAGES = fileURLToPath(new URL('../_desktop', import.meta.url));
const TOKENS = fileURLToPath(new URL('../../src/site/ui/tokens.css', import.meta.url));

export interface OwnFile {
  type: string;
  body: string | Uint8Array;
}

/**
 * A file of the desktop's own pages. They wear the site's design tokens, and their scripts may be
 * modules: "/welcome.js" is made of `welcome.ts`.
 */
export async function ownPage(path: string, pages = OWN_PAGES): Promise<OwnFile | null> {
  const file = path === '/tokens.css' ? TOKENS : resolveAsset(pages, path);
  if (file !== null) return { type: contentType(file), body: await readFile(file) };
  const module = path.endsWith('.js') ? resolveAsset(pages, path.replace(/js$/, 'ts')) : null;
  return module === null ? null : { type: contentType(path), body: await bundle(module) };
}
