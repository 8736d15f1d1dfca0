/*
 * Plays one device of a user in a trial: the real engines and account actions run on a platform
 * whose line is a `BadLine`, and what the device then holds is read back as plain texts. The
 * methods share that platform, the session and a shifted clock, so anything that outlasts a call
 * lies in the platform's stores. Syncing reports how much moved, so a caller can repeat it until
 * nothing does. The contents come out in the form that `OwnerTruth` weighs against what the user
 * typed.
 */
import type { Dice } from '../../lib/dice.fixture.ts';
import { listOf, membersOf } from '../../lib/unknown-values.ts';
import { forgetAccountData } from '../account/deletion/account-teardown.ts';
import { deleteMyData } from '../account/deletion/deletion-runs.ts';
import { BOAT_FIELDS } from '../boats/boat.ts';
import { listLocalBoats, setActiveBoat } from '../boats/boat-actions.ts';
import { passageStore } from '../logbook/passage-store.ts';
import { listLocalWaypoints } from '../marks/waypoint-actions.ts';
import { WaypointSyncEngine } from '../marks/waypoint-sync-engine.ts';
import { readPreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { listLocalRoutes } from '../routes/route-actions.ts';
import { RouteSyncEngine } from '../routes/route-sync-engine.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { BadLine } from './bad-line.fixture.ts';
import {
  type ConsentSlice,
  grantConsent,
  ROUTE_SLICE,
  resumeWithdrawalFor,
  SETTINGS_SLICE,
  WAYPOINT_SLICE,
  withdrawConsent,
} from './consent-records.ts';
import type { Content } from './owner-truth.fixture.ts';
import { SettingsSyncEngine } from './settings/settings-engine.ts';
import { readCursor } from './sync-cursor.ts';
import type { SyncSession } from './sync-session.ts';
import { trialDevice } from './trial-device.fixture.ts';

/** With words that cover settings of one kind of device: those have more values than two. */
const SETTINGS: ConsentSlice = { ...SETTINGS_SLICE, textVersion: 'settings-sync-web/6 trial' };
export const SLICES = [WAYPOINT_SLICE, ROUTE_SLICE, SETTINGS] as const;

export const SIZES = {
  landLabelScale: PREFERENCES.landLabelScale,
  waypointScale: PREFERENCES.waypointScale,
};
/**
 * What was chosen and what is held must be worded alike, because the two are compared as whole
 * texts: `waypointScale` at 120 gives "waypointScale 120%".
 */
export const sizeText = (name: string, percent: number): string => `${name} ${percent}%`;

/** What has happened since the last run, for whoever waits until nothing does. */
export interface Exchanged {
  /**
   * Zero only when a run neither applied nor sent anything, so a caller can take zero as rest.
   */
  moved: number;
  held: readonly string[];
  isAsking: boolean;
  failures: readonly string[];
}

/** One of the user's devices, with a line and a clock of its own. */
export class OwnerDevice {
  readonly userId: string;
  readonly line: BadLine;
  readonly platform: HostPlatform;
  /**
   * Nothing in this class adds to it; `empty` clears it together with the local data it stands
   * beside.
   */
  readonly passages = new Set<string>();
  /** Its local storage. */
  readonly texts = new Map<string, string>();
  /**
   * Added to the time handed in: with 60_000 this device runs a minute ahead of one with 0.
   */
  clockOffMs = 0;
  readonly #session: SyncSession;
  readonly #time: () => number;

  constructor(session: SyncSession, dice: Dice, time: () => number) {
    this.userId = session.userId;
    this.line = new BadLine(dice);
    this.platform = trialDevice(this.line);
    this.#session = session;
    this.#time = time;
  }

  get now(): number {
    return this.#time() + this.clockOffMs;
  }

  /** Everything at once, as the pages do it one by one. */
  async sync(): Promise<Exchanged> {
    // The clock is read once, so all steps of this run carry the same time even if the source
    // moves on meanwhile.
    const { platform, now } = this;
    const session = this.#session;
    for (const slice of SLICES) {
      // A withdrawal that was begun has to end before any engine runs; if it fails, nothing is
      // exchanged in this run.
      const ended = await resumeWithdrawalFor(slice, platform, session, now);
      // Counts as one move though nothing was exchanged; with 0 a caller waiting for rest would
      // stop while the withdrawal is still open.
      if (ended && !ended.ok)
        return { moved: 1, held: [], isAsking: false, failures: [ended.reason] };
    }
    const marks = await new WaypointSyncEngine(platform).sync(session, now);
    const routes = await new RouteSyncEngine(platform).sync(session, now);
    const mode = { kind: 'grouped', group: 'web' } as const;
    const settings = await new SettingsSyncEngine(platform, mode).sync(session, now);
    const { applied, pushed, boatsAdopted, boatsRemoved } = settings;
    // Marks with 2 applied and 1 pushed, idle routes, and settings with 1 applied and 1 boat
    // adopted make 5. Conflicts come from marks and routes alone, and a run without a reason adds
    // nothing to the failures.
    return {
      moved:
        [marks, routes].reduce((sum, run) => sum + run.applied + run.pushed, 0) +
        applied +
        pushed +
        boatsAdopted +
        boatsRemoved,
      held: [...marks.conflicts, ...routes.conflicts],
      isAsking: settings.isAskingForBoat,
      failures: [marks, routes, settings].flatMap(({ reason }) => reason ?? []),
    };
  }

  async turn(slice: ConsentSlice, isOn: boolean): Promise<boolean> {
    const turn = isOn ? grantConsent : withdrawConsent;
    return (await turn(slice, this.platform, this.#session, this.now)).ok;
  }

  /** "Delete my data", or a sign-out that removes local data. */
  async empty(everywhere: boolean): Promise<void> {
    // Stands in for the photograph storage: each bucket lists nothing and removing does nothing.
    // The cast is needed because it has only these two methods.
    const photographs = { bucket: () => ({ list: async () => [], remove: async () => {} }) };
    if (everywhere) await deleteMyData(this.platform, this.#session, photographs as never);
    else await forgetAccountData(this.platform, this.userId);
    this.passages.clear();
  }

  /** As an earlier release has left it, which knew less. */
  async goBackToOlderRelease(): Promise<void> {
    const { records } = this.platform;
    // Works on a clone, so the value handed in stays as it was. A record that lacks the member
    // comes back with equal content.
    const without = (value: unknown, member: string) => {
      const envelope = structuredClone(value) as { record: Record<string, unknown> };
      delete envelope.record[member];
      return envelope;
    };
    for (const [namespace, member] of [
      ['waypoint', 'editedRev'],
      ['route', 'editedRev'],
      ['user_setting', 'choiceAt'],
      ['user_setting', 'agreedBoats'],
    ] as const)
      for (const key of await records.keys(namespace))
        await records.change(namespace, key, (value) => without(value, member));
    // A Map may lose the current key while its keys are walked; the rest are still visited.
    for (const key of this.texts.keys()) if (key.endsWith('.chosenAt')) this.texts.delete(key);
  }

  async content(): Promise<Content> {
    const { platform, userId } = this;
    const marks = await listLocalWaypoints(platform, userId);
    const routes = await listLocalRoutes(platform, userId);
    const boats = await listLocalBoats(platform, userId);
    // Drops null only; an empty text stays in the list.
    const told = (...texts: (string | null)[]) => texts.filter((text) => text !== null);
    const sayings: [string, readonly string[]][] = [
      ...marks.map(({ id, name, note }): [string, string[]] => [id, told(name, note)]),
      ...routes.map(({ id, name, waypointIds }): [string, string[]] => [
        id,
        [name, ...waypointIds.map(overText)],
      ]),
    ];
    // Fields that hold neither a number nor a text starting with "t" vanish here, so a boat may
    // have an empty list.
    const built = boats.map((boat): [string, string[]] => [
      boat.id,
      BOAT_FIELDS.flatMap((field) => typedText(boat[field])),
    ]);
    // Sorting by id gives two devices the same order whatever order their stores list in. The
    // sizes are read without naming a platform, so unlike the three lists nothing in this call
    // ties them to this device.
    return {
      records: new Map(sayings.sort(byId)),
      boats: new Map(built.sort(byId)),
      settings: Object.entries(SIZES).map(([name, size]) => sizeText(name, readPreference(size))),
    };
  }

  /** Of a record that is held back: what the account's version says, which the next edit keeps beside it. */
  async saidElsewhere(id: string): Promise<string[]> {
    const { kv } = this.platform;
    const said = [];
    for (const { cursorKey } of [WAYPOINT_SLICE, ROUTE_SLICE]) {
      const { held } = await readCursor(kv, cursorKey, this.userId);
      // Looks in the held rows of each slice in turn. These are rows as the account has them,
      // hence `waypoint_ids` and the guarded reading of unknown values.
      const { name, note, waypoint_ids } = membersOf(held.find((each) => each.id === id)?.theirs);
      said.push(
        ...[name, note].flatMap(typedText),
        ...listOf(waypoint_ids).map(String).map(overText),
      );
    }
    return said;
  }

  async keptPassages(): Promise<string[]> {
    return (await passageStore(this.platform).list(this.userId)).map(({ id }) => id);
  }

  /**
   * Clears the choice of an active boat; no boat is removed by this call.
   */
  stopUsingBoats(): Promise<void> {
    return setActiveBoat(this.platform, this.userId, null);
  }
}

/** That a route leads over a mark. */
export const overText = (markId: string): string => `over ${markId}`;

/** What the trial typed of a boat; a kind of boat is no such thing. */
export const typedText = (value: unknown): string[] =>
  typeof value === 'number' || (typeof value === 'string' && value.startsWith('t'))
    ? [String(value)]
    : [];

/**
 * Has no answer for equal ids, so it relies on each list naming an id once.
 */
const byId = ([one]: readonly [string, unknown], [other]: readonly [string, unknown]): number =>
  one < other ? -1 : 1;
