// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import type { BridgeResult, NmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { NmeaSource } from '../../instruments/feeds/feed-records.ts';
import { NOT_SAVED } from '../../instruments/feeds/found-words.ts';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { FeedSettings } from './feed-settings.ts';

const TCP: NmeaSource = { kind: 'tcp', host: '192.168.1.5', port: 10110, format: 'ydraw' };
const ok = (value: unknown): BridgeResult => ({ status: 'ok', value });
const refused = (code: string): BridgeResult => ({ status: 'error', code, message: code });

/**
 * The fake bridge reads these three when it is called, not when it is built, so a test can change
 * an answer between two steps.
 */
let source: BridgeResult;
let mode: BridgeResult;
let answer: (sent: unknown) => BridgeResult;
const setSource = vi.fn(async (sent: unknown) => answer(sent));
const bridge: NmeaBridge = {
  endpoint: async () => ok(null),
  setEndpoint: async () => ok(null),
  status: async () => ok({ kind: 'connecting', attempt: 1 }),
  start: async () => ok(null),
  stop: async () => ok(null),
  subscribe: () => () => {},
  source: async () => source,
  mode: async () => mode,
  setSource,
  setMode: async () => ok(null),
  inventory: async () => ok(null),
};
const opened = async () => {
  const settings = new FeedSettings(bridge);
  settings.open();
  // The state starts as off, so connecting shows that the first reading is back. FeedSettings
  // takes over the source and the mode in the same synchronous run, so they are set by then too.
  await vi.waitFor(() => expect(settings.get().status.kind).toBe('connecting'));
  await Promise.resolve();
  return settings;
};
const kept = () => [
  readPreference(PREFERENCES.positionFeed),
  readPreference(PREFERENCES.automaticFeed),
];

beforeEach(() => {
  localStorage.clear();
  setSource.mockClear();
  source = ok(null);
  mode = ok({ mode: 'pinned', excluded: ['can:can0'], picked: [] });
  // By default a sent source comes back as the answer's value, which is what FeedSettings then
  // takes as the source in use.
  answer = ok;
});

it('shows and keeps what the core process reads', async () => {
  source = ok(TCP);
  const settings = await opened();
  expect(settings.get()).toMatchObject({
    kind: 'tcp',
    source: TCP,
    mode: { mode: 'pinned' },
    draft: { host: '192.168.1.5', port: '10110', format: 'ydraw' },
  });
  expect(kept()).toEqual([TCP, false]);
  // A null that was read successfully counts as an answer, so it replaces the stored source,
  // unlike the refusal in the next test.
  source = ok(null);
  mode = ok({ mode: 'automatic' });
  expect((await opened()).get()).toMatchObject({ kind: 'automatic', source: null });
  expect(kept()).toEqual([null, true]);
});

it('keeps the user’s choice when the core process could not be asked', async () => {
  writePreference(PREFERENCES.positionFeed, TCP);
  writePreference(PREFERENCES.automaticFeed, false);
  source = refused('busy');
  mode = refused('busy');
  // The source shown here comes from the stored preference, which the constructor reads before
  // anything is asked.
  expect((await opened()).get().source).toEqual(TCP);
  expect(kept()).toEqual([TCP, false]);
});

it('uses a source only once the core process has taken it', async () => {
  const settings = await opened();
  settings.edit({ host: '192.168.1.9' });
  answer = () => refused('portOutOfRange');
  await settings.apply();
  // The port was left empty, and Number('') is 0. The format is absent, not null, because sourceOf
  // leaves out a plain one.
  expect(setSource).toHaveBeenLastCalledWith({ kind: 'tcp', host: '192.168.1.9', port: 0 });
  expect(settings.get()).toMatchObject({
    problem: 'Enter a port between 1 and 65535.',
    source: null,
  });
  answer = ok;
  settings.edit({ port: '2000' });
  await settings.apply();
  expect(settings.get()).toMatchObject({ problem: null, source: { port: 2000 } });
  settings.choose('serial');
  settings.edit({ baud: 9600 });
  await settings.clear();
  // Clearing empties the addresses but keeps the baud rate, so 9600 outlives it.
  expect(settings.get()).toMatchObject({ source: null, draft: { host: '', baud: 9600 } });
  expect(kept()).toEqual([null, false]);
});

it('shows what is read now, though a full disk didn’t take it', async () => {
  const settings = await opened();
  // A refusal carries no value, so after notSaved FeedSettings asks the bridge for its source
  // again. The fake must therefore store what was sent before it refuses.
  answer = (sent) => {
    source = ok(sent);
    return refused('notSaved');
  };
  settings.edit({ host: TCP.host, port: '10110', format: 'ydraw' });
  for (const [act, read] of [
    [() => settings.apply(), TCP],
    [() => settings.clear(), null],
    [() => settings.pin(TCP), TCP],
  ] as const) {
    // Choosing a kind resets the problem to null, so the NOT_SAVED found below stems from this
    // round's action and not from the one before.
    settings.choose('tcp');
    await act();
    expect(settings.get()).toMatchObject({ problem: NOT_SAVED, source: read });
    expect(kept()).toEqual([read, false]);
  }
});

it('leaves automatic mode for a Signal K server, and is not in it after that is cleared', async () => {
  mode = ok({ mode: 'automatic', excluded: ['can:can0'], picked: [] });
  const settings = await opened();
  expect(await settings.saveSignalK({ host: 'boat.local', port: 3000 })).toBeNull();
  // Setting a source changes the mode alone; the excluded and picked lists are carried over.
  expect(settings.get().mode).toEqual({ mode: 'pinned', excluded: ['can:can0'], picked: [] });
  // Sending null leaves the mode untouched, so it stays pinned from the save before and the stored
  // automatic flag stays false.
  await settings.saveSignalK(null);
  expect(kept()).toEqual([null, false]);
  answer = () => refused('hostTooLong');
  expect(await settings.saveSignalK({ host: 'b', port: 1 })).toBe(
    'That address is too long to be one.',
  );
});
