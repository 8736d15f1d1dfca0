import * as v from 'valibot';
import { Listeners } from '../../../../src/lib/listeners.ts';
import { isSameData } from '../../../../src/lib/same-data.ts';
import { finite, orNull, place, readerOf, record } from '../../../../src/lib/schema.ts';
import { parseJson } from '../../../../src/lib/unknown-values.ts';
import {
  PASSAGE_ID,
  PUBLISHED_RECORDING,
  type PublishedRecording,
} from '../../../../src/site/logbook/published-recording.ts';
import { sha256 } from '../hub-encoding.ts';
import type { SecureFile } from '../hub-secure-store.ts';
import { isoSeconds } from '../iso-time.ts';
import type { DeviceRole } from '../pairing/paired-device.ts';
import { ChartCommands, type CommandOutcome, type CommandSender } from './chart-commands.ts';

const MAX_TRACK_BATCH = 500;
const MAX_TRACK_PAGE = 2000;

export const RECORDING_ACTIONS = ['start', 'pause', 'resume', 'stop'] as const;
export type RecordingAction = (typeof RECORDING_ACTIONS)[number];
export type RecordingCommand = { action: RecordingAction };

type RecordingState = PublishedRecording['state'];
type Passage = NonNullable<PublishedRecording['passage']>;
const TRACK_POINT = v.strictTuple([place.longitude, place.latitude, v.pipe(finite, v.gtValue(0))]);
type TrackPoint = v.InferOutput<typeof TRACK_POINT>;

export interface AppendedTrack {
  passageId: string;
  fromSeq: number;
  points: readonly TrackPoint[];
}

/** The passage that phones can read: one that this computer saw being recorded. */
interface KeptPassage {
  passage: Passage;
  hostId: string;
  points: TrackPoint[];
}

const readSettings = readerOf(
  v.pipe(
    record({
      v: v.literal(1),
      crewMaySave: v.fallback(v.boolean(), true),
      /** The chart's id of the kept passage. */
      kept: orNull(PASSAGE_ID),
      /** Whose passage that is; null when an earlier release kept it. */
      account: orNull(v.string()),
    }),
    v.transform(({ v: _, ...settings }) => settings),
  ),
);
type RecordingSettings = NonNullable<ReturnType<typeof readSettings>>;

export type TrackRefusal = { error: 'not_found' | 'crew_save_off' };

/** What phones read of the recording. */
export type RecordingView = ReturnType<HostRecording['state']>;

/** Serves the passage that the chart records, and asks the chart to start, pause and stop. */
export class HostRecording {
  readonly #file: Pick<SecureFile, 'load' | 'save'>;
  readonly #log: (line: string) => void;
  readonly #commands = new ChartCommands<RecordingCommand>('r');
  readonly #listeners = new Listeners();
  readonly #appendListeners = new Listeners<AppendedTrack>();
  #settings: RecordingSettings;
  #state: RecordingState = 'idle';
  #kept: KeptPassage | null = null;
  #isServing = false;
  #isChartOpen = true;
  /** Who is signed in at the chart, or was last. */
  #account: string | null = null;
  #rev = 0;
  #isRestoring = true;

  constructor(file: Pick<SecureFile, 'load' | 'save'>, log: (line: string) => void = () => {}) {
    this.#file = file;
    this.#log = log;
    this.#settings = readRecordingSettings(file.load());
  }

  /** Takes the recording from the chart page; false when it can't be read. */
  publish(raw: unknown): boolean {
    const published = asPublishedRecording(raw);
    if (!published) return false;
    const wasRestoring = this.#isRestoring;
    this.#isRestoring = false;
    const before = this.#shape();
    this.#isChartOpen = true;
    const { passage, state } = published;
    const { kept, account } = this.#settings;
    const isNewlyOpen = passage?.endedAt === null && passage.id !== kept;
    const isNobodys = passage?.id === kept && account === null && this.#account !== null;
    if (passage && (isNewlyOpen || isNobodys)) {
      this.#save({ ...this.#settings, kept: passage.id, account: this.#account });
    }
    this.#isServing = passage !== null && passage.id === this.#settings.kept;
    if (passage && this.#isServing) {
      const points = this.#kept?.passage.id === passage.id ? this.#kept.points : [];
      this.#kept = { passage, hostId: hostPassageId(passage.id), points };
    }
    this.#state = state;
    this.#tell(before, wasRestoring);
    return true;
  }

  /** A passage is handed out only under the account that recorded it. */
  belongTo(account: string): void {
    const before = this.#shape();
    this.#account = account;
    this.#tell(before);
  }

  /** Nothing is recorded until a chart says otherwise. */
  chartClosed(): void {
    const before = this.#shape();
    this.#isChartOpen = false;
    this.#tell(before);
  }

  /** Answers how many points are held; null when the passage isn't wanted. */
  append(raw: unknown): number | null {
    const batch = asTrackBatch(raw);
    const kept = this.#kept;
    if (!batch || kept?.passage.id !== batch.passageId) return null;
    const have = kept.points.length;
    if (batch.fromSeq > have + 1) return have;
    const points = batch.points.slice(have + 1 - batch.fromSeq);
    if (points.length === 0) return have;
    kept.points.push(...points);
    if (this.#isServing) {
      const appended = { passageId: kept.hostId, fromSeq: have + 1, points };
      this.#appendListeners.tell(appended);
    }
    return kept.points.length;
  }

  pageReloading(): void {
    this.#isRestoring = true;
  }

  state() {
    const served = this.#served();
    return {
      state: this.#stateNow(),
      passageId: served?.hostId ?? null,
      startedAt: isoSeconds(served?.passage.startedAt ?? null),
      endedAt: isoSeconds(served?.passage.endedAt ?? null),
      seq: served?.points.length ?? 0,
      crewMaySave: this.#settings.crewMaySave,
      rev: this.rev(),
    };
  }

  rev(): string {
    return String(this.#rev);
  }

  track({ role, passage, since }: { role: DeviceRole; passage: string | null; since: number }) {
    const served = this.#served();
    if (!served || (passage !== null && passage !== served.hostId)) {
      return { error: 'not_found' } satisfies TrackRefusal;
    }
    const state = this.#stateNow();
    const isOpen = state !== 'idle';
    if (!isOpen && role === 'crew' && !this.#settings.crewMaySave) {
      return { error: 'crew_save_off' } satisfies TrackRefusal;
    }
    const { points } = served;
    const { startedAt, endedAt, pauses } = served.passage;
    const first = Math.min(since, points.length);
    const page = points.slice(first, first + MAX_TRACK_PAGE);
    return {
      passageId: served.hostId,
      state,
      startedAt: isoSeconds(startedAt),
      endedAt: isoSeconds(endedAt),
      seq: points.length,
      fromSeq: first + 1,
      points: page,
      pauses: pauses.map(({ from, to }) => ({ from: isoSeconds(from), to: isoSeconds(to) })),
      more: first + page.length < points.length,
    };
  }

  crewMaySave(): boolean {
    return this.#settings.crewMaySave;
  }

  /** Whether the crew may read a passage that has ended. */
  setCrewMaySave(on: boolean): void {
    if (on === this.#settings.crewMaySave) return;
    this.#save({ ...this.#settings, crewMaySave: on });
    this.#rev += 1;
    this.#changed();
  }

  allows(action: RecordingAction): boolean {
    const from = {
      start: ['idle'],
      pause: ['recording'],
      resume: ['paused'],
      stop: ['recording', 'paused'],
    };
    return from[action].includes(this.#stateNow());
  }

  command(action: RecordingAction): Promise<CommandOutcome> {
    return this.#commands.send({ action }, this.#isRestoring);
  }

  answer(id: unknown, reply: unknown): void {
    this.#commands.answer(id, reply);
  }

  attach(sender: CommandSender<RecordingCommand> | null): void {
    this.#commands.attach(sender);
  }

  readonly onChange = this.#listeners.add;

  readonly onAppend = this.#appendListeners.add;

  #served(): KeptPassage | null {
    return this.#isServing && this.#isOwn() ? this.#kept : null;
  }

  #stateNow(): RecordingState {
    return this.#isOwn() ? this.#state : 'idle';
  }

  #isOwn(): boolean {
    const { account } = this.#settings;
    const isOthers = account !== null && this.#account !== null && account !== this.#account;
    return this.#isChartOpen && !isOthers;
  }

  /** What counts as a change for phones: more points alone don't. */
  #shape() {
    return { state: this.#stateNow(), passage: this.#served()?.passage ?? null };
  }

  #tell(before: object, isNews = false): void {
    const isNew = !isSameData(before, this.#shape());
    if (isNew) this.#rev += 1;
    if (isNew || isNews) this.#changed();
  }

  /** In force for this run even when the disk refuses it. */
  #save(settings: RecordingSettings): void {
    this.#settings = settings;
    try {
      this.#file.save(JSON.stringify({ v: 1, ...settings }));
    } catch (failure) {
      this.#log(`the recording's settings could not be saved: ${String(failure)}`);
    }
  }

  #changed(): void {
    this.#listeners.tell();
  }
}

/** The same passage has the same id for phones after a restart, and the chart's own isn't told. */
export const hostPassageId = (id: string): string =>
  `p-${sha256(`zavo-host-passage:${id}`).toString('hex').slice(0, 12)}`;

const readRecordingSettings = (text: string | null): RecordingSettings =>
  readSettings(parseJson(text)) ?? { crewMaySave: true, kept: null, account: null };

export const asPublishedRecording = readerOf(PUBLISHED_RECORDING);

const asTrackBatch = readerOf(
  record({
    passageId: PASSAGE_ID,
    fromSeq: v.pipe(finite, v.integer(), v.minValue(1)),
    points: v.pipe(v.array(TRACK_POINT), v.minLength(1), v.maxLength(MAX_TRACK_BATCH)),
  }),
);
