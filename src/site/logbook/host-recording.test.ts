import { expect, it, vi } from 'vitest';
import { createValueStore } from '../../lib/value-store.ts';
import { appendTrack, buildPublishedRecording, HostRecording } from './host-recording.ts';
import { newPassage, pausePassage, resumePassage } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';
import type { PassageRecorder } from './passage-recorder.ts';

const passageOf = (count: number): PassageRecord => ({
  ...newPassage('p', 1_000),
  points: Array.from({ length: count }, (_, index) => ({
    latitude: 42,
    longitude: -71,
    at: 2_000 + index,
    accuracyM: 5,
    sogKnots: null,
    cogDegreesTrue: null,
  })),
});

it.each([
  ['a host that holds nothing', [500, 1000, 1200], [1, 501, 1001], 1200],
  ['a host that has lost points', [500, 300, 800, 1200], [1, 501, 301, 801], 1200],
  ['a host that wants none of them', [null], [1], null],
  ['a host that answers nonsense', ['many'], [1], 0],
])('sends what it lacks to %s', async (_, answers, sentFrom, held) => {
  const append = vi.fn();
  for (const value of answers) append.mockResolvedValueOnce({ status: 'ok', value });
  expect(await appendTrack({ append }, passageOf(1200), 0)).toBe(held);
  expect(append.mock.calls.map(([{ fromSeq }]) => fromSeq)).toEqual(sentFrom);
});

it('leaves a host alone that never takes anything', async () => {
  const append = vi.fn().mockResolvedValue({ status: 'ok', value: 0 });
  await appendTrack({ append }, passageOf(1200), 0);
  expect(append.mock.calls.length).toBeLessThan(12);
});

it('tells pauses by the user, and nothing while the records contradict the recorder', () => {
  const paused = pausePassage(resumePassage(pausePassage(passageOf(2), 3_000), 4_000), 5_000);
  expect(buildPublishedRecording({ phase: 'paused', open: paused }, [])).toMatchObject({
    state: 'paused',
    passage: {
      pauses: [
        { from: 3_000, to: 4_000 },
        { from: 5_000, to: null },
      ],
    },
  });
  expect(buildPublishedRecording({ phase: 'recording', open: paused }, [])).toBeNull();
  expect(buildPublishedRecording({ phase: 'idle', open: null }, null)).toBeNull();
  expect(buildPublishedRecording({ phase: 'idle', open: null }, [])).toEqual({
    v: 1,
    state: 'idle',
    passage: null,
  });
});

it('obeys the phones, and answers by what the recorder has become', async () => {
  const open = passageOf(0);
  const state = createValueStore({
    phase: 'recording' as const,
    open,
    notice: null,
    failed: false,
  });
  const pause = vi.fn(async () =>
    state.set({ ...state.get(), phase: 'paused' as never, open: pausePassage(open, 9_000) }),
  );
  const stop = vi.fn(async () => {});
  const bridge = { publish: vi.fn(), answer: vi.fn(), append: vi.fn() };
  const recording = new HostRecording(
    bridge as never,
    { state, pause, stop } as unknown as PassageRecorder,
    async () => null,
  );
  await recording.obey({ id: '1', command: { action: 'pause' } });
  await recording.obey({ id: '2', command: { action: 'stop' } });
  await recording.obey({ id: '3', command: { action: 'constructor' } });
  expect(bridge.answer.mock.calls).toEqual([
    ['1', { ok: true }],
    ['2', { ok: false }],
  ]);
});
