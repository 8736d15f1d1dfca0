import { expect, it, vi } from 'vitest';
import {
  newPassage,
  type PassageRecord,
  pausePassage,
  recordPassageFix,
  resumePassage,
  stopPassage,
} from './passage-model.ts';
import { type PassageBook, PassageRecorder } from './passage-recorder.ts';

/** A book in memory, beside a position that a test moves. */
function around({ running = true } = {}) {
  let open: PassageRecord | null = null;
  let clock = 1_000_000;
  const listeners = new Set<() => void>();
  const position = { sample: null as never, running };
  const edit = async (change: (passage: PassageRecord) => PassageRecord) => {
    if (!open) return { ok: false as const, rejection: { kind: 'not-recording' } };
    open = change(open);
    return { ok: true as const, record: open };
  };
  const book: PassageBook = {
    reopen: async () => ({
      passage: open,
      outcome: open ? 'resumed' : 'none',
      gapMs: 0,
      discarded: false,
    }),
    load: async () => open,
    start: async (at) => {
      open = newPassage('a', at);
      return { ok: true, record: open };
    },
    fix: vi.fn((point) => edit((passage) => recordPassageFix(passage, point))),
    pause: (at) => edit((passage) => pausePassage(passage, at)),
    resume: (at) => edit((passage) => resumePassage(passage, at)),
    stop: async (at) => {
      const record = stopPassage(open!, at);
      open = null;
      return { ok: true, kind: 'saved', record };
    },
  };
  const turnOn = vi.fn(() => Object.assign(position, { running: true }));
  const turnOff = vi.fn(() => Object.assign(position, { running: false }));
  const recorder = new PassageRecorder({
    book,
    position: {
      get: () => position,
      subscribe: (listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
      turnOn,
      turnOff,
    },
    now: () => clock,
  });
  const tell = () => {
    for (const listener of listeners) listener();
  };
  const fixAfter = async (ms: number) => {
    clock += ms;
    const sample = { latitude: 42, longitude: -71 + clock / 1e9, at: clock, accuracyM: 5 };
    Object.assign(position, { sample: { ...sample, speedMps: null, courseDegreesTrue: null } });
    tell();
    await vi.waitFor(() => undefined);
  };
  const wait = (ms: number) => {
    clock += ms;
  };
  /** What another tab of the same account does. */
  const elsewhere = (passage: PassageRecord | null) => {
    open = passage;
  };
  return { recorder, book, fixAfter, turnOn, turnOff, tell, wait, elsewhere };
}
const points = (recorder: PassageRecorder) => recorder.state.get().open?.points.length;

it('writes each fix once while it records, and none while it is paused', async () => {
  const { recorder, fixAfter, tell, wait, book } = around();
  recorder.open();
  await vi.waitFor(() => expect(recorder.state.get().phase).toBe('idle'));
  await recorder.start();
  await fixAfter(1_000);
  tell();
  await vi.waitFor(() => expect(points(recorder)).toBe(1));
  expect(book.fix).toHaveBeenCalledTimes(1);
  await recorder.pause();
  await fixAfter(1_000);
  expect([recorder.state.get().phase, points(recorder)]).toEqual(['paused', 1]);
  wait(1_000);
  await recorder.resume();
  await fixAfter(1_000);
  await vi.waitFor(() => expect(points(recorder)).toBe(2));
  await recorder.stop();
  expect(recorder.state.get()).toMatchObject({ phase: 'idle', notice: { kind: 'saved', id: 'a' } });
});

it.each([
  [true, 0],
  [false, 1],
])('leaves the position as it was: on %s', async (running, switched) => {
  const { recorder, turnOn, turnOff } = around({ running });
  await recorder.start();
  await recorder.stop();
  expect([turnOn, turnOff].map((turn) => turn.mock.calls.length)).toEqual([switched, switched]);
});

it('says that nothing is saved while the device refuses, and no longer once it takes a fix', async () => {
  const { recorder, fixAfter, book } = around();
  recorder.open();
  await recorder.start();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(book.fix).mockRejectedValueOnce(new Error('disk full'));
  await fixAfter(1_000);
  await vi.waitFor(() => expect(recorder.state.get().failed).toBe(true));
  await fixAfter(1_000);
  await vi.waitFor(() => expect(recorder.state.get()).toMatchObject({ failed: false }));
});

it('follows another tab that ended the passage, or began one', async () => {
  const { recorder, fixAfter, book, elsewhere } = around();
  recorder.open();
  await recorder.start();
  elsewhere(null);
  await fixAfter(1_000);
  await vi.waitFor(() => expect(recorder.state.get().phase).toBe('idle'));
  elsewhere(newPassage('b', 1_000_000));
  const rejection = { kind: 'already-recording' };
  vi.spyOn(book, 'start').mockResolvedValue({ ok: false, rejection });
  await recorder.start();
  expect(recorder.state.get()).toMatchObject({ phase: 'recording', open: { id: 'b' } });
});
