import { fileURLToPath } from 'node:url';
import { resolveAsset } from '../../src/node/served-files.ts';

export const OWN_PAGES = fileURLToPath(new URL('../_desktop', import.meta.url));
const TOKENS = fileURLToPath(new URL('../../src/site/ui/tokens.css', import.meta.url));

/** A file of the desktop's own pages. They wear the same design tokens as the site. */
export const ownPageFile = (path: string, pages = OWN_PAGES): string | null =>
  path === '/tokens.css' ? TOKENS : resolveAsset(pages, path);
