/*
 * Checks which fixes a `PassageRecorder` hands to its book, and when it borrows the position and
 * gives it back. `around` opens a recorder on a fake book and on a position that is held in one
 * object. Acts go through the fake `ask`, which tells the recorder the resulting passage before it
 * answers, while `tell` and `takeUp` bring news that the recorder did not ask for. The tests then
 * read the calls of the spies and the recorder's state.
 */
import { expect, it, vi } from 'vitest';
import type { QualityTier } from '../../instruments/position-fix/fix-sample.ts';
import type { OwnSwitch } from '../position/boat-position.ts';
import { newPassage, pausePassage } from './passage-model.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';
import { PassageRecorder } from './passage-recorder.ts';
import type { PassageBook, PassageBookListener } from './recording.ts';

const OPEN = newPassage('a', 1_000_000);

/** A recorder beside a book and a position that a test moves. */
function around({
  running = true,
  ownSwitch = null,
  tier = 'ordinary',
}: {
  running?: boolean;
  ownSwitch?: OwnSwitch;
  tier?: QualityTier;
} = {}) {
  const listeners = new Set<() => void>();
  // Changed in place, so that `get` shows the recorder each change at once. Until `fixAt` sets a
  // sample it is null, and nothing is handed over.
  const position = { sample: null as never, running, quality: { tier, accuracyM: 5 } };
  let listener!: PassageBookListener;
  const tell = (open: PassageRecord | null, failed = false) =>
    listener.hear({ open, failed, aheadMs: 0 });
  const book = {
    open: (given) => {
      listener = given;
      return () => {};
    },
    ask: vi.fn(async (act: 'start' | 'pause' | 'resume' | 'stop') => {
      // The news comes before the answer, so the phase has already changed when `start` goes on to
      // look at the position.
      tell({ start: OPEN, resume: OPEN, pause: pausePassage(OPEN, 1), stop: null }[act]);
      return { ok: true, notice: act === 'stop' ? { kind: 'saved' as const, id: 'a' } : null };
    }),
    fix: vi.fn(async (_point: PassagePoint) => {}),
  } satisfies PassageBook;
  const giveBack = vi.fn(() => void Object.assign(position, { running: false }));
  const borrow = vi.fn(() => {
    Object.assign(position, { running: true });
    return giveBack;
  });
  const recorder = new PassageRecorder({
    book,
    now: () => 0,
    position: {
      get: () => position,
      subscribe: (each) => {
        listeners.add(each);
        return () => listeners.delete(each);
      },
      comesFrom: 'instrument',
      ownSwitch,
      borrow,
    },
  });
  const fixAt = (at: number) => {
    const place = { latitude: 42, longitude: -71, accuracyM: 5 };
    const sample = { ...place, at, speedMps: 1, courseDegreesTrue: null };
    Object.assign(position, { sample });
    for (const each of listeners) each();
  };
  const handed = () => book.fix.mock.calls.map(([{ at }]) => at);
  recorder.open();
  return {
    recorder,
    book,
    tell,
    fixAt,
    handed,
    borrow,
    giveBack,
    takeUp: () => listener.takeUp(null),
  };
}

it('hands over each fix once while it records, and none while it is paused', async () => {
  const { recorder, fixAt, handed, book } = around();
  fixAt(1);
  await recorder.start();
  for (const at of [2, 2, 3]) fixAt(at);
  await recorder.pause();
  fixAt(4);
  expect(recorder.state.get().phase).toBe('paused');
  await recorder.resume();
  // The clock was set back.
  fixAt(2);
  await recorder.stop();
  fixAt(5);
  // Fix 1 came before the start and 4 during the pause; each is handed over once the phase turns
  // to recording, since the position still holds it. The repeated 2 has the time handed over last
  // and is dropped. The final 2 differs from 4 and passes, though it is earlier.
  expect(handed()).toEqual([1, 2, 3, 4, 2]);
  expect(book.fix.mock.lastCall?.[0].sogKnots).toBeCloseTo(1.94, 2);
  expect(recorder.state.get()).toMatchObject({ phase: 'idle', notice: { kind: 'saved', id: 'a' } });
});

// `running` alone doesn't decide: in the last case it is true, yet the position's own switch is
// off, so it is borrowed all the same.
it.each([
  { told: 'on', running: true, ownSwitch: 'on', switched: 0 },
  { told: 'off', running: false, ownSwitch: 'off', switched: 1 },
  { told: 'from instruments', running: true, ownSwitch: null, switched: 0 },
  { told: 'off where instruments are looked for', running: true, ownSwitch: 'off', switched: 1 },
] as const)('leaves a position that was $told as it was', async ({ switched, ...position }) => {
  const { recorder, borrow, giveBack } = around(position);
  await recorder.start();
  expect([borrow, giveBack].map(({ mock }) => mock.calls.length)).toEqual([switched, 0]);
  await recorder.stop();
  expect(giveBack).toHaveBeenCalledTimes(switched);
});

it.each([
  { from: 'the GPS', ownSwitch: null, points: 1 },
  { from: 'the computer, while the GPS looks for its first fix', ownSwitch: 'on', points: 0 },
] as const)('of fixes a mile wide, takes $points from $from', async ({ ownSwitch, points }) => {
  // The tier alone makes these fixes unusable; their `accuracyM` stays 5.
  const { recorder, fixAt, handed } = around({ ownSwitch, tier: 'unusable' });
  await recorder.start();
  fixAt(1);
  expect(handed()).toHaveLength(points);
});

it.each([
  ['a recording', OPEN],
  ['a paused one', pausePassage(OPEN, 1)],
])('starts the position when it takes up %s, not while another page does', (_, open) => {
  const { tell, takeUp, borrow, giveBack } = around({ running: false });
  tell(open);
  expect(borrow).not.toHaveBeenCalled();
  // Takes up with null, as when nothing was interrupted: no notice is due, but the position is
  // needed.
  takeUp();
  expect(borrow).toHaveBeenCalledTimes(1);
  tell(null);
  expect(giveBack).toHaveBeenCalledTimes(1);
});
