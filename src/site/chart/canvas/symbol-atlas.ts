import { SPRITE_SVGS } from '../../portrayal/artwork/sprites.ts';
import type { ColourTableName } from '../../portrayal/catalogue/colour-tables.ts';

/**
 * Official symbols that this device has drawn before, so that the next chart needs no drawing. It is
 * a help and nothing more: without it every symbol is drawn anew.
 */

const DATABASE = 'zavo-s52-atlas';
const STORE = 'bitmaps';

/** Raised when images of the same drawings come out differently. */
const FORMAT = 'v6';

let prefix = '';

/** Changes with every name and drawing, so that nothing outdated is ever found. */
function atlasPrefix(): string {
  prefix ||= [FORMAT, fingerprint(SPRITE_SVGS), Object.keys(SPRITE_SVGS).length].join('-');
  return prefix;
}

export const symbolAtlasKey = (table: ColourTableName, id: string): string =>
  `${atlasPrefix()}:${table}:${id}`;

/** The symbols among `ids` that are kept in the colours of a table. */
export async function readSymbolAtlas(
  table: ColourTableName,
  ids: readonly string[],
): Promise<Map<string, ImageBitmap>> {
  const found = new Map<string, ImageBitmap>();
  if (ids.length === 0) return found;
  try {
    const database = await openSymbolAtlas();
    await new Promise<void>((resolve, reject) => {
      const transaction = database.transaction(STORE);
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
      const store = transaction.objectStore(STORE);
      for (const id of ids) {
        const request = store.get(symbolAtlasKey(table, id));
        request.onsuccess = () => {
          if (request.result instanceof ImageBitmap) found.set(id, request.result);
        };
      }
    });
    return found;
  } catch {
    return new Map();
  }
}

export async function writeSymbolAtlas(
  table: ColourTableName,
  images: readonly { id: string; pixels: ImageData }[],
): Promise<void> {
  if (images.length === 0) return;
  try {
    const database = await openSymbolAtlas();
    const bitmaps = await Promise.all(images.map(({ pixels }) => createImageBitmap(pixels)));
    const store = database.transaction(STORE, 'readwrite').objectStore(STORE);
    for (const [index, bitmap] of bitmaps.entries()) {
      store.put(bitmap, symbolAtlasKey(table, images[index]!.id));
    }
  } catch {
    // Next time they are drawn again.
  }
}

let opening: Promise<IDBDatabase> | null = null;

function openSymbolAtlas(): Promise<IDBDatabase> {
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE);
    request.onerror = () => reject(request.error);
    request.onblocked = () => reject(new Error('symbol-atlas: the database is in use elsewhere'));
    request.onsuccess = () => {
      forgetOldDrawings(request.result);
      resolve(request.result);
    };
  }).catch((error: unknown) => {
    opening = null;
    throw error;
  });
  return opening;
}

/** Each release would otherwise leave its symbols behind for good. */
function forgetOldDrawings(database: IDBDatabase): void {
  const store = database.transaction(STORE, 'readwrite').objectStore(STORE);
  store.delete(IDBKeyRange.upperBound(`${atlasPrefix()}:`, true));
  store.delete(IDBKeyRange.lowerBound(`${atlasPrefix()}:\uffff`));
}

/** FNV-1a over names and drawings. */
function fingerprint(svgs: Readonly<Record<string, string>>): string {
  let hash = 2166136261;
  for (const id of Object.keys(svgs).sort()) {
    const text = id + svgs[id];
    for (let index = 0; index < text.length; index++) {
      hash = Math.imul(hash ^ text.charCodeAt(index), 16777619) >>> 0;
    }
  }
  return hash.toString(16);
}
