import { statSync } from 'node:fs';
import { extname, posix, resolve, sep } from 'node:path';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.txt': 'text/plain; charset=utf-8',
  '.xml': 'application/xml; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
};

export const contentType = (file: string): string =>
  TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';

/** Where a request path points to inside the folder, or null for one that can't be read. */
export function placeInside(folder: string, requestPath: string): string | null {
  try {
    const asked = posix.normalize(`/${decodeURIComponent(requestPath)}`);
    const place = resolve(folder, `.${asked}`);
    return place.startsWith(resolve(folder) + sep) && !place.includes('\0') ? place : null;
  } catch {
    // The path can't be decoded.
    return null;
  }
}

/** The file that a request path names, or null when there is none inside the folder. */
export function resolveAsset(folder: string, requestPath: string): string | null {
  const place = placeInside(folder, requestPath);
  try {
    return place !== null && statSync(place).isFile() ? place : null;
  } catch {
    return null;
  }
}
