import type { Launchers, LoginItem, Updates } from './application-menu.ts';

// What the menu offers belongs to an installed application. A copy that runs from its source tree
// says so in place of each.

const NOT_OFFERED = { kind: 'unavailable', why: 'not in a development build' } as const;

export const loginItem: LoginItem = {
  read: async () => NOT_OFFERED,
  set: async () => ({ state: NOT_OFFERED, notice: null }),
};

export const launchers: Launchers | null =
  process.platform === 'linux'
    ? {
        read: async () => ({ applications: NOT_OFFERED, desktop: NOT_OFFERED }),
        set: async () => null,
      }
    : null;

export const updates: Updates = {
  async check(report) {
    const why = 'running from source; a dev build is not updatable';
    console.log(`[updater] not checking: ${why}`);
    report({ kind: 'refused', why });
  },
  install() {
    throw new Error('no update was downloaded');
  },
};
