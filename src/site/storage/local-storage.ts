/** The part of a page's local storage that the small stores use. */
export type LocalStorageLike = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * Local storage whose calls never throw: a failing read finds nothing, and a value that could not be
 * written is missing rather than old.
 */
export type LocalTexts = {
  read(key: string): string | null;
  write(key: string, value: string): void;
  remove(key: string): void;
};

/** The page's local storage, or null without a window or where the browser refuses it. */
export const pageLocalStorage = (): Storage | null => pageStorage('localStorage');

/** The storage that lasts as long as the tab. */
export const pageSessionStorage = (): Storage | null => pageStorage('sessionStorage');

function pageStorage(kind: 'localStorage' | 'sessionStorage'): Storage | null {
  try {
    return typeof window === 'undefined' ? null : (window[kind] ?? null);
  } catch {
    return null;
  }
}

export function safeLocalTexts(local: LocalStorageLike | null): LocalTexts {
  const attempt = <T>(act: () => T, otherwise: T): T => {
    try {
      return act();
    } catch {
      return otherwise;
    }
  };
  const remove = (key: string) => attempt(() => local?.removeItem(key), undefined);
  return {
    read: (key) => attempt(() => local?.getItem(key) ?? null, null),
    write(key, value) {
      try {
        local?.setItem(key, value);
      } catch {
        remove(key);
      }
    },
    remove,
  };
}
