/*
 * Checks a recording in two layers: first the shape and range of its fields, then the rules that
 * hold between the state, the end of the passage and its pauses. What parses therefore cannot
 * contradict itself.
 */
import * as v from 'valibot';
import { finite, record } from '../../lib/schema.ts';

const MAX_PAUSES = 10_000;
const LONGEST_ID = 64;

export const PASSAGE_ID = v.pipe(v.string(), v.nonEmpty(), v.maxLength(LONGEST_ID));

const time = v.pipe(finite, v.gtValue(0));
const timeOrNull = v.nullable(time);

/** What the desktop application serves to the boat's phones of the passage that the chart records. */
export const PUBLISHED_RECORDING = v.pipe(
  record({
    v: v.literal(1),
    state: v.picklist(['idle', 'recording', 'paused']),
    passage: v.nullable(
      record({
        id: PASSAGE_ID,
        startedAt: time,
        endedAt: timeOrNull,
        pauses: v.pipe(
          v.array(record({ from: time, to: timeOrNull })),
          v.maxLength(MAX_PAUSES),
          v.check((pauses) => pauses.slice(0, -1).every(({ to }) => to !== null)),
        ),
      }),
    ),
  }),
  v.check(({ state, passage }) => {
    if (!passage) return state === 'idle';
    // Without pauses this compares undefined with null and gives false.
    const isPaused = passage.pauses.at(-1)?.to === null;
    // Both halves must agree. Idle goes with an ended passage whose last pause is closed:
    // 'recording' with an `endedAt` of 5 fails, as false is not true.
    return (state === 'idle') === (passage.endedAt !== null) && (state === 'paused') === isPaused;
  }),
);

export type PublishedRecording = v.InferOutput<typeof PUBLISHED_RECORDING>;
