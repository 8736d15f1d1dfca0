import { useEffect, useRef, useState } from 'react';
import { type HostRecBridge, readHostRecBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { isFilledText, isRecord } from '../../lib/unknown-values.ts';
import type { PassageRecord } from './passage-record.ts';
import type { PassageRecorder, RecorderState } from './passage-recorder.ts';
import type { PassageSummary } from './passage-summary.ts';
import type { PublishedRecording } from './published-recording.ts';

/** What the desktop application serves to the boat's phones of the passage that the chart records. */

export interface TrackBatch {
  passageId: string;
  /** The number of its first point within the passage, from 1. */
  fromSeq: number;
  points: [longitude: number, latitude: number, at: number][];
}

export const TRACK_BATCH_SIZE = 500;
/** More requests than a track needs, before a host that keeps losing points is left alone. */
const SPARE_REQUESTS = 8;

/** What state a command from a phone asks for. */
export const RECORDING_COMMAND_STATES = {
  start: 'recording',
  resume: 'recording',
  pause: 'paused',
  stop: 'idle',
} as const satisfies Record<string, PublishedRecording['state']>;
type RecordingAction = keyof typeof RECORDING_COMMAND_STATES;

/** The logbook; null until it has been read. */
type Passages = readonly PassageSummary[] | null;
type ReadPassage = (id: string) => Promise<PassageRecord | null>;

/** Null while there is nothing sure to tell. */
export function buildPublishedRecording(
  { phase, open }: Pick<RecorderState, 'phase' | 'open'>,
  passages: Passages,
): PublishedRecording | null {
  if (phase === 'loading' || (phase === 'idle' && !passages)) return null;
  const passage = phase === 'idle' ? passages?.[0] : open;
  if (!passage) return phase === 'idle' ? { v: 1, state: phase, passage: null } : null;
  const { id, startedAt, endedAt } = passage;
  const pauses = passage.pauses
    .filter(({ kind }) => kind === 'paused')
    .map(({ start, end }) => ({ from: start, to: end }));
  const isPaused = pauses.at(-1)?.to === null;
  if ((endedAt === null) === (phase === 'idle') || isPaused !== (phase === 'paused')) return null;
  return { v: 1, state: phase, passage: { id, startedAt, endedAt, pauses } };
}

export const trackBatchFrom = ({ id, points }: PassageRecord, held: number): TrackBatch => ({
  passageId: id,
  fromSeq: held + 1,
  points: points
    .slice(held, held + TRACK_BATCH_SIZE)
    .map(({ longitude, latitude, at }) => [longitude, latitude, at]),
});

/** Sends what the host lacks; answers how many points it holds, null when it wants none of them. */
export async function appendTrack(
  { append }: Pick<HostRecBridge, 'append'>,
  passage: PassageRecord,
  from: number,
): Promise<number | null> {
  const total = passage.points.length;
  const requests = total / TRACK_BATCH_SIZE + SPARE_REQUESTS;
  let held = from;
  for (let request = 0; held < total && request < requests; request += 1) {
    const answer = await append(trackBatchFrom(passage, held));
    if (!isRecord(answer) || answer.status !== 'ok') return held;
    if (answer.value === null) return null;
    if (!Number.isInteger(answer.value) || (answer.value as number) < 0) return held;
    held = answer.value as number;
  }
  return held;
}

export function checkRecordingCommand(
  message: unknown,
): { id: string; action: RecordingAction } | null {
  if (!isRecord(message) || !isRecord(message.command)) return null;
  const { id, command } = message;
  const { action } = command;
  if (!isFilledText(id) || id.length > 64 || typeof action !== 'string') return null;
  if (!Object.hasOwn(RECORDING_COMMAND_STATES, action)) return null;
  return { id, action: action as RecordingAction };
}

/** Publishes the recording to the host, one state at a time, and again if it changed meanwhile. */
export class HostRecording {
  readonly #bridge: HostRecBridge;
  readonly #recorder: PassageRecorder;
  readonly #read: ReadPassage;
  #passages: Passages = null;
  #published = '';
  #unanswered: { id: string; wanted: PublishedRecording['state'] }[] = [];
  #held: { id: string; points: number } | null = null;
  #isSending = false;
  #sendsAgain = false;

  constructor(bridge: HostRecBridge, recorder: PassageRecorder, read: ReadPassage) {
    this.#bridge = bridge;
    this.#recorder = recorder;
    this.#read = read;
  }

  update(passages: Passages): void {
    this.#passages = passages;
    const recording = this.#publish();
    if (recording) void this.#send();
  }

  async obey(message: unknown): Promise<void> {
    const command = checkRecordingCommand(message);
    if (!command || this.#recorder.state.get().phase === 'loading') return;
    await this.#recorder[command.action]();
    this.#unanswered.push({ id: command.id, wanted: RECORDING_COMMAND_STATES[command.action] });
    this.#publish();
  }

  #publish(): PublishedRecording | null {
    const recording = buildPublishedRecording(this.#recorder.state.get(), this.#passages);
    if (!recording) return null;
    const text = JSON.stringify(recording);
    try {
      if (text !== this.#published) this.#bridge.publish(recording);
      this.#published = text;
      for (const { id, wanted } of this.#unanswered.splice(0))
        this.#bridge.answer(id, { ok: wanted === recording.state });
    } catch {
      // When publishing fails, the next change publishes this one as well.
    }
    return recording;
  }

  async #send(): Promise<void> {
    this.#sendsAgain = true;
    if (this.#isSending) return;
    this.#isSending = true;
    try {
      while (this.#sendsAgain) {
        this.#sendsAgain = false;
        const { open } = this.#recorder.state.get();
        const latest = open ?? this.#passages?.[0];
        if (!latest) break;
        const held = this.#held?.id === latest.id ? this.#held.points : 0;
        const total = 'points' in latest ? latest.points.length : latest.track.points;
        if (held >= total) continue;
        const passage = open ?? (await this.#read(latest.id));
        if (!passage) break;
        const points = await appendTrack(this.#bridge, passage, held);
        this.#held = { id: passage.id, points: points ?? passage.points.length };
      }
    } catch {
      // What could not be sent goes out with the next fix.
    } finally {
      this.#isSending = false;
    }
  }
}

/** Answers whether the desktop application serves phones. */
export function useHostRecording(
  recorder: PassageRecorder,
  passages: Passages,
  read: ReadPassage,
): boolean {
  const [isHosting, setHosting] = useState(false);
  const channel = useRef<HostRecording | null>(null);
  useEffect(() => {
    const bridge = readHostRecBridge();
    if (!bridge) return;
    const recording = new HostRecording(bridge, recorder, read);
    channel.current = recording;
    let isWanted = true;
    const learn = (hosting: unknown) => isWanted && setHosting(hosting === true);
    const ends = [
      bridge.onCommand((command) => void recording.obey(command)),
      bridge.onHosting(learn),
    ];
    bridge.hosting().then(
      (answer) => answer.status === 'ok' && learn(answer.value),
      () => {},
    );
    return () => {
      isWanted = false;
      for (const end of ends) end();
    };
  }, [recorder, read]);
  useEffect(() => {
    const tell = () => channel.current?.update(passages);
    tell();
    return recorder.state.subscribe(tell);
  }, [recorder, passages]);
  return isHosting;
}
