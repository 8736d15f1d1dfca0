import { contentType, placeInside } from '../../src/node/served-files.ts';
import { compiledPlace } from './compiled-script.ts';
import { ownPlace, readOwnFile } from './own-files.ts';

export const OWN_PAGES = ownPlace('desktop/_desktop');
const TOKENS = ownPlace('src/site/ui/tokens.css');

export interface OwnFile {
  type: string;
  body: Buffer;
}

/** A file of the desktop's own pages, which wear the site's design tokens. */
export async function ownPage(path: string, pages = OWN_PAGES): Promise<OwnFile | null> {
  if (path === '/tokens.css') return servedFile(TOKENS);
  return (await fileInside(pages, path)) ?? fileInside(compiledPlace(pages), path);
}

/** The file that a request path names inside one of the application's folders. */
export async function fileInside(folder: string, path: string): Promise<OwnFile | null> {
  const place = placeInside(folder, path);
  return place === null ? null : servedFile(place);
}

async function servedFile(place: string): Promise<OwnFile | null> {
  const body = await readOwnFile(place);
  return body && { type: contentType(place), body };
}
