import type { IDBPDatabase } from 'idb';
import { SPRITE_SVGS } from '../../../portrayal/artwork/sprites.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import { openStores } from '../../storage/open-stores.ts';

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
    const { store } = (await openSymbolAtlas()).transaction(STORE);
    await Promise.all(
      ids.map(async (id) => {
        const kept: unknown = await store.get(symbolAtlasKey(table, id));
        if (kept instanceof ImageBitmap) found.set(id, kept);
      }),
    );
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
    const { store, done } = database.transaction(STORE, 'readwrite');
    const writes = bitmaps.map((bitmap, index) =>
      store.put(bitmap, symbolAtlasKey(table, images[index]!.id)),
    );
    await Promise.all([...writes, done]);
  } catch {
    // Next time they are drawn again.
  }
}

let opening: Promise<IDBPDatabase> | null = null;

/** Opens the atlas; after a failure it isn't tried again until the page is loaded anew. */
function openSymbolAtlas(): Promise<IDBPDatabase> {
  opening ??= openStores(DATABASE, 1, [STORE]).then((database) => {
    forgetOldDrawings(database).catch(() => undefined);
    return database;
  });
  return opening;
}

/** Each release would otherwise leave its symbols behind for good. */
async function forgetOldDrawings(database: IDBPDatabase): Promise<void> {
  const { store, done } = database.transaction(STORE, 'readwrite');
  await Promise.all([
    store.delete(IDBKeyRange.upperBound(`${atlasPrefix()}:`, true)),
    store.delete(IDBKeyRange.lowerBound(`${atlasPrefix()}:\uffff`)),
    done,
  ]);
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
