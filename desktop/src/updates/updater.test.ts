/*
 * Runs a real Updater against mocked surroundings and checks what reaches the log, the strip, the
 * message boxes and the calls at exit. One factory builds the updater and hands back its mocks, so
 * that a test sets what the feed answers, starts a check and presses buttons through the handler
 * that pages use. With a window the offer arrives as views pushed to the page; without one it
 * arrives in boxes. A check settles only when its offer is over, so the strip tests hold its
 * promise while they press and await it afterwards.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { Emitter } from '../../shell/events.ts';
import type { PageEvents, Sender, ShellWindow, WindowEvents } from '../../shell/shell.ts';
import type { Release, UpdateClient } from './update-client.ts';
import type { UpdateEnvironment } from './update-policy.ts';
import { type FailedInstall, Updater, type UpdaterSurroundings } from './updater.ts';

/**
 * Lets a check through to the feed, so a test changes just the one condition it is about.
 */
const READY: UpdateEnvironment = {
  packaged: true,
  signed: true,
  signedWhy: null,
  userEnabled: true,
  feedUrl: 'https://example.org/x.json',
  releaseDomain: 'example.org',
};

/**
 * The size is read back in the offer as 96 MB, and the control character in the notes has to be
 * gone by the time a box shows them.
 */
const release = (version: string): Release => ({
  version,
  notes: 'News\u0007',
  files: [{ url: 'x', size: 96_000_000, sha512: '' }],
});

/**
 * Log and error lines share this list in the order they were written, so its last entry is the
 * latest line of either kind.
 */
let said: string[];
beforeEach(() => {
  said = [];
  for (const name of ['log', 'error'] as const)
    vi.spyOn(console, name).mockImplementation((line) => void said.push(line));
});

function updater(options: { environment?: Partial<UpdateEnvironment>; hasWindow?: boolean } = {}) {
  const { environment = {}, hasWindow = true } = options;
  // The updater subscribes to the client's progress, hence the emitter. By default no folder is
  // closed, the feed has nothing, and an install yields nothing to start.
  const client = Object.assign(new Emitter(), {
    closedFolder: vi.fn((): string | null => null),
    check: vi.fn(async (): Promise<Release | null> => null),
    download: vi.fn(async () => {}),
    install: vi.fn((): { program: string } | null => null),
  });
  const page = Object.assign(new Emitter<PageEvents>(), { push: vi.fn() });
  const window = Object.assign(new Emitter<WindowEvents>(), { page, destroyed: false });
  const application = {
    version: '1.2.3',
    packaged: true,
    arguments: [],
    relaunches: false,
    quit: vi.fn(),
    relaunchAfterEnd: vi.fn(),
    openOutside: vi.fn(async () => {}),
  };
  // Button 0 answers every box: that is Download in the offer, Install on quit once it is ready,
  // and opening the page where the update can't be installed.
  const ask = vi.fn((_: unknown, __: { message: string; detail?: string }) => ({
    answer: Promise.resolve(0),
    close() {},
  }));
  const failure = {
    note: vi.fn((_: FailedInstall) => {}),
    take: vi.fn(async (): Promise<FailedInstall | null> => null),
  };
  const updates = new Updater({
    shell: {
      application,
      dialogs: { ask },
      power: { isOnline: () => true },
      windows: [],
    } as unknown as UpdaterSurroundings['shell'],
    chartWindow: () => (hasWindow ? (window as unknown as ShellWindow) : null),
    environment: async () => ({ ...READY, ...environment }),
    client: async () => client as unknown as UpdateClient,
    lastFailure: failure,
    releasePage: 'https://example.org/mirl/desktop',
    onStatus: () => {},
  });
  // Presses count only when they come from the page that shows the strip; another sender can be
  // given to prove it.
  const press = (id: string, from: unknown = page) =>
    updates.handlers['zavo:update:action']({ page: from } as Sender, id);
  const phases = () => page.push.mock.calls.map(([, view]) => view.phase);
  return { updates, client, application, ask, press, phases, page, failure };
}

it.each([
  [{ userEnabled: false }, 'Updates unavailable — the user has not turned update checks on'],
  [{ packaged: false }, 'Updates unavailable — running from source; a dev build is not updatable'],
])('asks no feed with %o, and says why', async (environment, line) => {
  // The gate refuses before a client is even made, so the status line is all that comes of the
  // check.
  const { updates, client } = updater({ environment });
  await updates.checkNow();
  expect(said.at(-1)).toBe(`[update] ${line}`);
  expect(client.check).not.toHaveBeenCalled();
});

it('offers in the strip, once, and keeps what was downloaded for the whole launch', async () => {
  const { updates, client, application, press, phases } = updater();
  client.check.mockResolvedValue(release('2.0.0'));
  // Not awaited here: the promise stays open until the strip is done, which takes the presses
  // below.
  const first = updates.checkNow();
  await vi.waitFor(() => expect(phases()).toEqual(['offer']));
  await updates.checkNow();
  expect(said.at(-1)).toContain('already showing 2.0.0; not offering 2.0.0 again');
  // This press comes from another page and is dropped; the next one starts the download.
  press('update', {});
  press('update');
  await vi.waitFor(() => expect(updates.status).toEqual({ kind: 'ready', version: '2.0.0' }));
  await vi.waitFor(() => expect(phases().at(-1)).toBe('ready'));
  press('install-on-quit');
  await first;
  expect(client.download).toHaveBeenCalledOnce();

  // A newer one is found, put away, and then the feed is out of reach.
  client.check.mockResolvedValue(release('3.0.0'));
  const second = updates.checkNow();
  await vi.waitFor(() => expect(phases().at(-1)).toBe('offer'));
  expect(updates.status).toEqual({ kind: 'available', version: '3.0.0' });
  press('later');
  await second;
  client.check.mockRejectedValue(new Error('no answer'));
  await updates.checkNow();
  // The failed check falls back to 2.0.0, which was downloaded earlier and outlives both the offer
  // of 3.0.0 and the error.
  expect(updates.status).toEqual({ kind: 'ready', version: '2.0.0' });

  client.install.mockReturnValue({ program: '/new' });
  updates.restart();
  expect(application.quit).toHaveBeenCalledOnce();
  // Quitting is mocked and ends nothing, so the test makes the call that belongs to the end of the
  // application.
  updates.install();
  expect(application.relaunchAfterEnd).toHaveBeenCalledWith({ program: '/new', arguments: [] });
});

it('asks in a box where there is no window', async () => {
  const { updates, client, ask, application } = updater({ hasWindow: false });
  client.check.mockResolvedValue(release('2.0.0'));
  // Settles after both boxes, since start waits for the first check and the offer that follows
  // from it.
  await updates.start();
  const boxes = ask.mock.calls.map(([, { message, detail }]) => [message, detail?.slice(0, 28)]);
  expect(boxes).toEqual([
    ['DUDAriva 2.0.0 is available — 96 MB.', 'News\n\nNothing is downloaded '],
    ['DUDAriva 2.0.0 is ready to install.', 'It will be applied when you '],
  ]);
  expect(application.quit).not.toHaveBeenCalled();
  // Nobody asked for a restart, so the client installs without one and nothing is started again.
  updates.install();
  expect(client.install).toHaveBeenCalledWith(false);
  expect(application.relaunchAfterEnd).not.toHaveBeenCalled();
});

it('says at the next start why an update was not installed', async () => {
  const { updates, client, failure, application } = updater({ hasWindow: false });
  client.check.mockResolvedValue(release('2.0.0'));
  await updates.start();
  client.install.mockImplementation(() => {
    // The code decides the wording: the message "write" says nothing of a full disk, yet the note
    // does.
    throw Object.assign(new Error('write'), { code: 'ENOSPC' });
  });
  updates.restart();
  updates.install();
  const why = 'There was not enough free disk space.';
  expect(failure.note).toHaveBeenCalledWith({ version: '2.0.0', why });
  // A failed install still restarts, but names no program, so the present version comes back.
  expect(application.relaunchAfterEnd).toHaveBeenCalledWith({ arguments: [] });

  // A second updater plays the next launch. Its failure box comes before the first check, so it is
  // the first call.
  const next = updater();
  next.failure.take.mockResolvedValue({ version: '2.0.0', why });
  await next.updates.start();
  const [, box] = next.ask.mock.calls[0]!;
  expect(box).toMatchObject({
    message: 'DUDAriva 2.0.0 was not installed',
    detail: `${why} DUDAriva 1.2.3 goes on as it was.`,
  });
});

it('restarts into the new version when the application restarts for another reason', async () => {
  const { updates, client, application } = updater({ hasWindow: false });
  client.check.mockResolvedValue(release('2.0.0'));
  await updates.start();
  client.install.mockReturnValue({ program: '/new' });
  // The updater's own restart is never called; the application's flag alone must lead to the new
  // program.
  application.relaunches = true;
  updates.install();
  expect(client.install).toHaveBeenCalledWith(true);
  expect(application.relaunchAfterEnd).toHaveBeenCalledWith({ program: '/new', arguments: [] });
});

it.each([true, false])(
  'says where to get what it can not install, before anything is downloaded (window: %s)',
  async (hasWindow) => {
    const { updates, client, application, ask, press, page } = updater({ hasWindow });
    client.check.mockResolvedValue(release('2.0.0'));
    client.closedFolder.mockReturnValue('/opt');
    const over = updates.checkNow();
    // The folder comes from the client, and the page is written without its scheme.
    const why =
      "DUDAriva can't replace itself here: this account may not change /opt. Get the new version from example.org/mirl/desktop.";
    if (hasWindow) {
      await vi.waitFor(() => expect(page.push.mock.calls[0]?.[1].detail).toBe(why));
      // Here this opens the release page instead of downloading; the second press puts the offer
      // away.
      press('update');
      press('later');
    }
    await over;
    if (!hasWindow) expect(ask.mock.calls.map(([, { detail }]) => detail)).toEqual([why]);
    expect(application.openOutside).toHaveBeenCalledWith('https://example.org/mirl/desktop');
    expect(client.download).not.toHaveBeenCalled();
  },
);
