/*
 * Checks the menu as plain data: the template is built from a set of inputs and flattened into
 * strings, so an expected menu reads as a list of words. The shared inputs describe Linux with the
 * chart closed and an idle updater, and a test overrides just what it is about. The last table
 * leaves the menu and checks how the outcome of an update check and an already downloaded version
 * combine into one status.
 */
import { expect, it } from 'vitest';
import { buildMenuTemplate, type MenuInputs, type MenuTemplateEntry } from './app-menu.ts';
import { statusAfterCheck, type UpdateCheckOutcome } from './update-status.ts';

const INPUTS: MenuInputs = {
  appName: 'DUDAriva',
  version: '1.2.3',
  platform: 'linux',
  status: { kind: 'idle' },
  chartOpen: false,
  siteHost: 'site.test',
  presenceEnabled: true,
  launchers: null,
  openAtLogin: { kind: 'on' },
};

/** The words of every entry under its menu's, marked by how each can be chosen. */
function words(inputs: Partial<MenuInputs>) {
  // Only an explicit false counts as disabled, since many entries leave `enabled` unset. An entry
  // without a label shows as its role, so `{ role: 'close' }` becomes 'close'.
  const mark = ({ label, role, enabled, checked }: MenuTemplateEntry) =>
    `${enabled === false ? '- ' : ''}${checked ? '✓ ' : ''}${label ?? role ?? ''}`;
  // Separators are dropped, so the slice positions in the tests count real entries alone.
  return Object.fromEntries(
    buildMenuTemplate({ ...INPUTS, ...inputs }).map(({ label, submenu = [] }) => [
      label,
      submenu.filter(({ type }) => type !== 'separator').map(mark),
    ]),
  );
}

it('offers what the chart does only while the chart is open', () => {
  const closed = words({});
  expect(closed.File).toContain('- Open GPX…');
  expect(closed.View).toContain('- Routes');
  const open = words({ chartOpen: true });
  expect(open.File).toContain('Open GPX…');
  expect(open.View?.slice(0, 4)).toEqual(['Search', 'Waypoints', 'Routes', 'Logbook']);
});

it('has the setup in File and the updates in Help, or both in the application’s own menu', () => {
  const { File, Help } = words({
    launchers: {
      applications: { kind: 'added' },
      desktop: { kind: 'unavailable', why: 'no room' },
    },
  });
  // Skips 'Open GPX…' and 'close', which come first in File.
  expect(File?.slice(2)).toEqual([
    'Instruments…',
    '✓ Let site.test see DUDAriva is open',
    '✓ Open DUDAriva at Login',
    'Remove DUDAriva from Applications',
    '- Put a Shortcut on the Desktop — no room',
    'Exit',
  ]);
  expect(Help).toEqual([
    'About DUDAriva',
    '- Version 1.2.3',
    'Check for Updates…',
    '- Relaunch to Install Update',
    'Show Log Folder',
  ]);
  const mac = words({ platform: 'darwin', openAtLogin: { kind: 'awaiting-approval' } });
  expect(Object.keys(mac)).toEqual(['DUDAriva', 'File', 'Edit', 'View', 'Window']);
  expect(mac.DUDAriva).toContain('Open DUDAriva at Login — awaiting your approval');
});

it('offers no check while an update is on its way, and the relaunch once it is ready', () => {
  // Entry 0 is the About line, so the slice covers the status, the check and the relaunch.
  expect(words({ status: { kind: 'downloading', percent: 40 } }).Help?.slice(1, 4)).toEqual([
    '- Downloading update — 40%',
    '- Check for Updates…',
    '- Relaunch to Install Update',
  ]);
  expect(words({ status: { kind: 'ready', version: '2' } }).Help?.slice(1, 4)).toEqual([
    '- Version 2 ready — relaunch to install',
    'Check for Updates…',
    'Relaunch to Install Update',
  ]);
});

const found = (version: string | null): UpdateCheckOutcome => ({
  kind: 'answered',
  found: version === null ? null : { version },
});
// With version 2 downloaded, finding 3 gives 'available', while finding 2 again or being refused
// keeps 'ready'. With nothing downloaded the outcome alone decides.
it.each([
  { outcome: found(null), downloaded: null, status: { kind: 'current' } },
  { outcome: found('3'), downloaded: '2', status: { kind: 'available', version: '3' } },
  { outcome: found('2'), downloaded: '2', status: { kind: 'ready', version: '2' } },
  {
    outcome: { kind: 'refused', why: 'no' } as const,
    downloaded: '2',
    status: { kind: 'ready', version: '2' },
  },
  {
    outcome: { kind: 'unanswered', why: 'no' } as const,
    downloaded: null,
    status: { kind: 'failed', why: 'no' },
  },
])('after a check that was $outcome.kind with $downloaded downloaded: $status.kind', (check) => {
  expect(statusAfterCheck(check.outcome, check.downloaded)).toEqual(check.status);
});
