/*
 * Wraps a browser's open request in a promise that settles even when the request stays silent or
 * blocked. A timer and the request's handlers race; whichever comes first decides, and the flag
 * `givenUp` tells a late success that nobody is waiting.
 */
import { type IDBPDatabase, wrap } from 'idb';

const OPEN_DEADLINE_MS = 5000;

/**
 * Opens a browser database with the named stores; those that an earlier version left stay as they
 * are. Fails where a plain request would leave its caller waiting for good.
 */
export function openStores(
  name: string,
  version: number,
  stores: readonly string[],
  { factory = indexedDB, deadlineMs = OPEN_DEADLINE_MS } = {},
): Promise<IDBPDatabase> {
  return new Promise((resolve, reject) => {
    let givenUp = false;
    const giveUp = (why: string) => {
      clearTimeout(deadline);
      givenUp = true;
      const opening = `indexedDB.open("${name}", ${version})`;
      reject(new Error(`${opening} ${why} Close the other tabs and reload.`));
    };
    const deadline = setTimeout(
      () =>
        giveUp(
          `did not settle within ${deadlineMs} ms: most likely queued behind another tab's pending upgrade of this database.`,
        ),
      deadlineMs,
    );

    const request = factory.open(name, version);
    request.onupgradeneeded = () => {
      for (const store of stores) {
        // Creating a store under a name that exists would throw. This handler runs just when the
        // database is new or below `version`, so a name added to `stores` needs a higher version
        // to take effect.
        if (!request.result.objectStoreNames.contains(store)) {
          request.result.createObjectStore(store);
        }
      }
    };
    request.onblocked = () =>
      giveUp(
        'is blocked: another tab on this origin still holds the database at an older version.',
      );
    request.onsuccess = () => {
      clearTimeout(deadline);
      // An open request can't be cancelled, and a connection left open could block another tab's
      // upgrade.
      if (givenUp) request.result.close();
      else resolve(wrap(request.result));
    };
    request.onerror = () => {
      clearTimeout(deadline);
      reject(request.error ?? new Error('indexedDB.open failed'));
    };
  });
}
