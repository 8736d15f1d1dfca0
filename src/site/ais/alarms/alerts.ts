import { makesWay } from '../../../instruments/ais/encounter.ts';
import { type AisRow, type AisWatch, isLiveDistress, type WatchState } from './watch.ts';

/** What the watch has raised, until it is over or somebody has dealt with it. */
export type AisAlert = ApproachAlert | DistressAlert | ContactLostAlert | WatchLostAlert;

interface ApproachAlert {
  kind: 'approach';
  mmsi: number;
  raisedAt: number;
  acknowledged: boolean;
  /** Since when the vessel is outside the limits again; null while it is within. */
  clearSince: number | null;
  /** The watch has a problem, and nothing can be told of the approach. */
  frozen: boolean;
}

interface DistressAlert {
  kind: 'distress';
  mmsi: number;
  raisedAt: number;
  acknowledged: boolean;
  heard: boolean;
}

interface ContactLostAlert {
  kind: 'contactLost';
  mmsi: number;
  raisedAt: number;
}

interface WatchLostAlert {
  kind: 'watchLost';
  raisedAt: number;
}

export interface AisAlerts {
  /** At most one of a kind for each vessel. What sounded when the last one began or ended comes first. */
  alerts: readonly AisAlert[];
  /** The state as it was heard: a silence that needs no alarm counts as watching. */
  lastState: WatchState | null;
  /** Since when the watch has been whole; null while it isn't. */
  watchingSince: number | null;
  silence: { since: number; until: number } | null;
}

export const NO_AIS_ALERTS: AisAlerts = {
  alerts: [],
  lastState: null,
  watchingSince: null,
  silence: null,
};

const KEPT_AFTER_CLEARING_MS = 60_000;
const SILENCE_MS = 300_000;
/** After the watch was lost, every vessel under way has reported by then. */
const HEARD_AGAIN_WITHIN_MS = 90_000;
/** A lost contact is noticed long before, unless the computer itself has slept. */
const LONG_PAST_MS = 600_000;

export const alertKey = (alert: AisAlert): string =>
  alert.kind === 'watchLost' ? alert.kind : `${alert.kind}:${alert.mmsi}`;

/** Brings the alerts up to what the watch sees now. */
export function reduceAisAlerts(previous: AisAlerts, watch: AisWatch, now: number): AisAlerts {
  const { state, rows } = watch;
  const heardState = watch.lost ?? (state === 'layerHidden' ? state : 'watching');
  const rowOf = new Map(rows.map((row) => [row.target.mmsi, row]));
  const watchingSince = heardState === 'watching' ? (previous.watchingSince ?? now) : null;
  const alerts = new Map<string, AisAlert>();
  const raise = (alert: AisAlert) => {
    if (!alerts.has(alertKey(alert))) alerts.set(alertKey(alert), alert);
  };
  for (const alert of previous.alerts) {
    const row = alert.kind === 'watchLost' ? undefined : rowOf.get(alert.mmsi);
    const kept = broughtUp(alert, row, { state: heardState, watchingSince, now });
    if (kept) raise(kept);
  }
  for (const row of rows) {
    const { mmsi } = row.target;
    if (row.meetsAlarm) {
      alerts.delete(`contactLost:${mmsi}`);
      const isNew = { acknowledged: false, clearSince: null, frozen: false };
      raise({ kind: 'approach', mmsi, raisedAt: now, ...isNew });
    }
    if (isLiveDistress(row))
      raise({ kind: 'distress', mmsi, raisedAt: now, acknowledged: false, heard: true });
  }
  if (watch.lost && previous.lastState === 'watching') raise({ kind: 'watchLost', raisedAt: now });
  const silence = previous.silence && previous.silence.until > now ? previous.silence : null;
  return {
    alerts: inOrder([...alerts.values()], previous.alerts, rows),
    lastState: heardState,
    watchingSince,
    silence,
  };
}

const KIND_RANKS = { distress: 0, approach: 2, contactLost: 4, watchLost: 6 } as const;
const NOT_SOUNDING = 8;

/** The order changes only when an alarm begins or ends: no row moves under a finger. */
function inOrder(
  alerts: AisAlert[],
  before: readonly AisAlert[],
  rows: readonly AisRow[],
): AisAlert[] {
  const sounded = new Set(before.filter(isSounding).map(alertKey));
  const standing = new Set(alerts.map(alertKey));
  const hasBegun = alerts.some((alert) => isSounding(alert) && !sounded.has(alertKey(alert)));
  if (!hasBegun && before.every((alert) => standing.has(alertKey(alert)))) return alerts;
  const places = new Map(rows.map(({ target }, index) => [target.mmsi, { target, index }]));
  const placeOf = (alert: AisAlert) =>
    alert.kind === 'watchLost' ? undefined : places.get(alert.mmsi);
  const rank = (alert: AisAlert): number => {
    const place = placeOf(alert);
    // A marina full of moored boats may lie closer ahead than the ferry that is coming.
    const isMoving = place !== undefined && makesWay(place.target);
    return KIND_RANKS[alert.kind] + (isMoving ? 0 : 1) + (isSounding(alert) ? 0 : NOT_SOUNDING);
  };
  return alerts.sort(
    (a, b) => rank(a) - rank(b) || (placeOf(a)?.index ?? 0) - (placeOf(b)?.index ?? 0),
  );
}

/** Null for an alert that is over. */
function broughtUp(
  alert: AisAlert,
  row: AisRow | undefined,
  { state, watchingSince, now }: { state: WatchState; watchingSince: number | null; now: number },
): AisAlert | null {
  if (alert.kind === 'distress') {
    const heard = row !== undefined && isLiveDistress(row);
    // The last place of somebody who is no longer heard stays until that is acknowledged. Whoever searches
    // for him waits for the next call, which raises the alarm anew.
    const isOver = alert.acknowledged && (heard ? !alert.heard : row?.distress !== 'active');
    return isOver ? null : { ...alert, heard };
  }
  if (state === 'layerHidden') return null;
  if (alert.kind === 'watchLost') return state === 'watching' ? null : alert;
  if (alert.kind === 'contactLost') return alert;
  if (watchingSince === null) return { ...alert, frozen: true };
  const { mmsi } = alert;
  // Only the boat herself vanishes, once the user has said which MMSI is hers.
  if (!row || row.target.ageMs > LONG_PAST_MS) return null;
  if (row.target.staleness === 'stale') {
    // It was the watch that had not listened, and the vessel may report any moment.
    const isAwaited = alert.frozen && now - watchingSince <= HEARD_AGAIN_WITHIN_MS;
    return isAwaited ? alert : { kind: 'contactLost', mmsi, raisedAt: now };
  }
  const isOnAlarm = row.meetsAlarm || (alert.clearSince === null && hasPassedUnheard(row));
  const clearSince = isOnAlarm ? null : (alert.clearSince ?? now);
  const isOver = clearSince !== null && now - clearSince >= KEPT_AFTER_CLEARING_MS;
  return isOver ? null : { ...alert, clearSince, frozen: false };
}

/** She has come closest since her last report: that she goes away again is only reckoned. */
const hasPassedUnheard = ({ encounter, target }: AisRow): boolean =>
  encounter?.motion === 'opening' &&
  -encounter.tcpaSeconds * 1000 < target.ageMs &&
  makesWay(target) &&
  !target.isAtRest;

/** A beacon that has fallen silent is one more thing to take note of. */
export const awaitsAnswer = (alert: AisAlert): boolean =>
  !('acknowledged' in alert && alert.acknowledged) || (alert.kind === 'distress' && !alert.heard);

/** A beacon that is still heard stays in the list; what can't change any more goes. */
export function acknowledgeAlert(alerts: AisAlerts, key: string): AisAlerts {
  return {
    ...alerts,
    alerts: alerts.alerts.flatMap((alert) => {
      if (alertKey(alert) !== key) return [alert];
      const isGoingOn = alert.kind === 'approach' || (alert.kind === 'distress' && alert.heard);
      return isGoingOn ? [{ ...alert, acknowledged: true }] : [];
    }),
  };
}

/** Distress is acknowledged one by one. */
export const acknowledgeAllAlerts = (alerts: AisAlerts): AisAlerts =>
  alerts.alerts
    .filter(({ kind }) => kind !== 'distress')
    .reduce((left, alert) => acknowledgeAlert(left, alertKey(alert)), alerts);

export const silenceAlerts = (alerts: AisAlerts, now: number): AisAlerts => ({
  ...alerts,
  silence: { since: now, until: now + SILENCE_MS },
});

export function isSounding(alert: AisAlert): boolean {
  if (alert.kind === 'approach')
    return !alert.acknowledged && alert.clearSince === null && !alert.frozen;
  return alert.kind !== 'distress' || !alert.acknowledged;
}

/** What sounds comes first where only the first alerts are in sight. */
export const soundingFirst = (alerts: readonly AisAlert[]): readonly AisAlert[] =>
  [...alerts].sort((a, b) => Number(isSounding(b)) - Number(isSounding(a)));

export type AlarmTone = 'distress' | 'approach' | 'lost';

/** Only a beacon that was heard after somebody asked for silence breaks it. */
export function chooseAlarmTone({ alerts, silence }: AisAlerts, now: number): AlarmTone | null {
  const isSilent = silence !== null && silence.until > now;
  const audible = alerts
    .filter(isSounding)
    .filter(({ kind, raisedAt }) => !isSilent || (kind === 'distress' && raisedAt > silence.since));
  if (audible.some(({ kind }) => kind === 'distress')) return 'distress';
  if (audible.some(({ kind }) => kind === 'approach')) return 'approach';
  return audible.length > 0 ? 'lost' : null;
}
