/*
 * Runs the real menu class against a fake shell that keeps the last menu it was given. The tests
 * find an entry by its label, click it or perform its action directly, and then look at the
 * redrawn menu and at the mocks.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { MenuEntry, Sender, ShellWindow } from '../../shell/shell.ts';
import { ApplicationMenu, type MenuSurroundings } from './application-menu.ts';

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
});

/**
 * What a test passes replaces a default as a whole, because the spread is shallow: a test that
 * gives `loginItem` has to give both `read` and `set`.
 */
function started(around: Partial<MenuSurroundings> = {}) {
  let entries: readonly MenuEntry[] = [];
  const push = vi.fn();
  // The answer resolves at once. The menu awaits it before an action ends, so a pending promise
  // would hang the test.
  const ask = vi.fn(() => ({ answer: Promise.resolve(0), close() {} }));
  const menu = new ApplicationMenu({
    shell: {
      application: { name: 'DUDAriva', version: '1.2.3' },
      dialogs: { ask, chooseFile: async () => '/nowhere/track.gpx' },
      // Each draw replaces the list, and `entry` reads the variable anew on each call, so it finds
      // the entries of the latest draw.
      setMenu: (drawn: readonly MenuEntry[]) => {
        entries = drawn;
      },
    } as unknown as MenuSurroundings['shell'],
    chartWindow: () => ({ destroyed: false, page: { push } }) as unknown as ShellWindow,
    openFile: vi.fn(),
    onChartLeft: vi.fn(),
    instruments: { open: vi.fn() },
    presence: { allowed: false, siteHost: null, toggle: async () => {} },
    logDir: '/logs',
    loginItem: { read: async () => ({ kind: 'off' }), set: vi.fn() },
    launchers: null,
    onLauncherSet: vi.fn(),
    updates: { status: { kind: 'idle' }, checkNow: async () => {}, restart: () => {} },
    ...around,
  });
  const entry = (label: RegExp) =>
    entries.flatMap(({ submenu = [] }) => submenu).find((each) => label.test(each.label ?? ''));
  // The handler ignores its sender, so an empty object is enough.
  const show = (surface: string) => menu.handlers['zavo:menu:surface']({} as Sender, surface);
  return { menu, entry, show, push, ask };
}

it('opens panels in the chart page, and is drawn anew when the chart comes and goes', async () => {
  const onChartLeft = vi.fn();
  const { menu, entry, show, push } = started({ onChartLeft });
  await menu.start();
  expect(entry(/^Routes/)?.enabled).toBe(false);
  show('chart');
  expect(entry(/^Routes/)?.enabled).toBe(true);
  entry(/^Routes/)?.click?.();
  expect(push).toHaveBeenCalledWith('zavo:menu:open-panel', 'routes');
  expect(onChartLeft).not.toHaveBeenCalled();
  show('other');
  expect([entry(/^Routes/)?.enabled, onChartLeft.mock.calls.length]).toEqual([false, 1]);
});

it('has a chosen file opened, like one that comes from the system', async () => {
  const openFile = vi.fn();
  // No start() is needed: this action uses the surroundings alone, not the drawn menu.
  await started({ openFile }).menu.perform({ kind: 'open-file' });
  expect(openFile).toHaveBeenCalledWith('/nowhere/track.gpx');
});

it('shows a setting of the system as it is after the change, with what the user must know', async () => {
  // A state that is neither on nor off shows that the menu takes over what `set` returned, not
  // what was asked for.
  const state = { kind: 'awaiting-approval' } as const;
  const set = vi.fn(async () => ({ state, error: null }));
  const { menu, entry, ask } = started({ loginItem: { read: async () => ({ kind: 'off' }), set } });
  await menu.start();
  await menu.perform({ kind: 'toggle-open-at-login' });
  expect(set).toHaveBeenCalledWith(true);
  expect(entry(/at Login/)?.label).toContain('awaiting your approval');
  // expect.anything() doesn't match null, so the notice has to be given the chart window.
  expect(ask).toHaveBeenCalledWith(
    expect.anything(),
    expect.objectContaining({ message: 'DUDAriva is waiting for your approval to open at login.' }),
  );
});
