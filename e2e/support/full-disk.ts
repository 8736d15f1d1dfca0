import type { Page } from 'playwright-core';

/** Lets the browser keep little for the site. It hears of it only before the site keeps anything. */
export async function limitDisk(page: Page, origin: string): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 20_000_000 });
}

/** Writes until not a word more fits. */
export const fillDisk = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve, reject) => {
      const opening = indexedDB.open('ballast');
      opening.onupgradeneeded = () =>
        opening.result.createObjectStore('ballast', { autoIncrement: true });
      opening.onsuccess = () => resolve(opening.result);
      opening.onerror = () => reject(opening.error);
    });
    const fits = (size: number) =>
      new Promise<boolean>((resolve) => {
        const transaction = database.transaction('ballast', 'readwrite');
        transaction.objectStore('ballast').put(crypto.getRandomValues(new Uint8Array(size)));
        transaction.oncomplete = () => resolve(true);
        transaction.onabort = () => resolve(false);
      });
    for (const size of [65_536, 1_000, 1]) while (await fits(size));
    database.close();
  });

export const emptyDisk = (page: Page): Promise<void> =>
  page.evaluate(async () => void indexedDB.deleteDatabase('ballast'));
