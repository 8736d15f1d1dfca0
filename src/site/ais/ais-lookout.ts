import { type AlarmLimits, carriedOn, makesWay } from '../../instruments/ais/encounter.ts';
import { type RestingPlace, restingPlace, restsAt } from '../../instruments/ais/resting-place.ts';
import { forwardClock } from '../../lib/forward-clock.ts';
import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { type AisBridge, AisFeed, type AisFeedDeps, type AisPicture, NO_AIS } from './ais-feed.ts';
import type { AlarmSpeaker } from './alarm-speaker.ts';
import {
  type AisAlerts,
  acknowledgeAlert,
  acknowledgeAllAlerts,
  chooseAlarmTone,
  NO_AIS_ALERTS,
  reduceAisAlerts,
  silenceAlerts,
} from './alarms/alerts.ts';
import { type AisOwnShip, type AisWatch, assessAisWatch } from './alarms/watch.ts';

/** Everything that is known of the vessels around the boat, as of one moment. */
export interface AisSight {
  now: number;
  picture: AisPicture;
  /** Null until AIS is heard for the first time. */
  watch: AisWatch | null;
  alerts: AisAlerts;
  lastAisAt: number | null;
  sourceLabel: string | null;
  isUnderWay: boolean;
}

export interface AisTerms {
  isLayerShown: boolean;
  ownMmsi: number | null;
  limits: AlarmLimits;
}

export interface AisLookoutDeps {
  bridge: AisBridge;
  ownShip(): AisOwnShip;
  speaker: AlarmSpeaker;
  now?: () => number;
  loadN2k?: AisFeedDeps['loadN2k'];
}

const LOOK_EVERY_MS = 1000;
/** A GPS that was cut off or busy for a moment has its next fix by then. */
const SHORT_BREAK_MS = 10_000;
/** A boat that drifts in a calm gets so far again and again; one at anchor only as the tide turns. */
const DRIFTS = { metres: 50, withinMs: 240_000 };

/** Looks around once a second, and raises the alarm. */
export class AisLookout {
  readonly #deps: AisLookoutDeps;
  readonly #now: () => number;
  readonly #sight;
  #feed: AisFeed | null = null;
  #timer: ReturnType<typeof setInterval> | undefined;
  /** The boat as she was last known, and when that fix came. */
  #known: { own: AisOwnShip & { kind: 'current' }; at: number } | null = null;
  #rest: RestingPlace | null = null;
  /** Where and when she had last got away from where she was. */
  #drifted: (Position & { at: number }) | null = null;
  #terms: AisTerms = {
    isLayerShown: false,
    ownMmsi: null,
    limits: { cpaMetres: 0, tcpaSeconds: 0 },
  };

  constructor(deps: AisLookoutDeps) {
    this.#deps = deps;
    this.#now = forwardClock(deps.now);
    this.#sight = createValueStore<AisSight>({
      now: this.#now(),
      picture: NO_AIS,
      watch: null,
      alerts: NO_AIS_ALERTS,
      lastAisAt: null,
      sourceLabel: null,
      isUnderWay: false,
    });
  }

  get = (): AisSight => this.#sight.get();
  subscribe = (listener: () => void): (() => void) => this.#sight.subscribe(listener);

  /** Returns the function that ends the lookout. */
  start(): () => void {
    const { bridge, loadN2k } = this.#deps;
    const look = () => this.#look();
    this.#feed = new AisFeed({ bridge, loadN2k, now: this.#now, onChange: look });
    this.#timer = setInterval(look, LOOK_EVERY_MS);
    this.setTerms(this.#terms);
    return () => {
      clearInterval(this.#timer);
      this.#feed?.close();
      this.#feed = null;
      this.#deps.speaker.dispose();
    };
  }

  setTerms(terms: AisTerms): void {
    this.#terms = terms;
    this.#feed?.showLayer(terms.isLayerShown);
    this.#feed?.store.setOwnMmsi(terms.ownMmsi);
    this.#look();
  }

  acknowledge = (key: string): void => this.#answer((alerts) => acknowledgeAlert(alerts, key));
  acknowledgeAll = (): void => this.#answer(acknowledgeAllAlerts);
  silence = (): void => this.#answer((alerts) => silenceAlerts(alerts, this.#now()));

  #answer(change: (alerts: AisAlerts) => AisAlerts): void {
    this.#look(change(this.get().alerts));
  }

  /** Where the boat is now, as far as her last fix tells: from a device at rest, that may be old. */
  #ownShip(now: number): AisOwnShip {
    const own = this.#deps.ownShip();
    let known = this.#known && now - this.#known.at <= SHORT_BREAK_MS ? this.#known : null;
    if (own.kind === 'current' && own.fixAt !== known?.own.fixAt) {
      // The device's clock may have been set back since.
      const ageMs = Math.max(0, (this.#deps.now?.() ?? Date.now()) - own.fixAt);
      known = { own, at: now - ageMs };
      this.#known = known;
    }
    if (!known) return own;
    this.#rest = restingPlace(this.#rest, known.own, now);
    const isAtRest = restsAt(this.#rest, known.own, now);
    return isAtRest ? { ...known.own, isAtRest } : carriedOn(known.own, now - known.at);
  }

  #isUnderWay(own: AisOwnShip, now: number): boolean {
    const rest = this.#rest;
    if (own.kind !== 'current' || !rest) return false;
    this.#drifted ??= { ...rest, at: Number.NEGATIVE_INFINITY };
    if (haversineMetres(this.#drifted, rest) > DRIFTS.metres) this.#drifted = { ...rest, at: now };
    return makesWay(own) || now - this.#drifted.at < DRIFTS.withinMs;
  }

  #look(alerts = this.get().alerts): void {
    const feed = this.#feed;
    if (!feed) return;
    const now = this.#now();
    // So late a look means that the computer has slept.
    if (now - this.get().now > SHORT_BREAK_MS) feed.listenAnew();
    const own = this.#ownShip(now);
    feed.store.keep(new Set(alerts.alerts.map((alert) => ('mmsi' in alert ? alert.mmsi : 0))));
    const before = this.get();
    const picture = unlessStill(before.picture, feed.read(now));
    const { lastAisAt, sourceLabel } = feed;
    if (lastAisAt === null) {
      // Nothing to watch yet, and nothing that changes by the second.
      if (picture !== before.picture) this.#sight.set({ ...before, now, picture, sourceLabel });
      return;
    }
    const watch = assessAisWatch({
      now,
      layerShown: picture.isLayerShown,
      feedOpen: picture.isFeedOpen,
      lastAisAt,
      hearsOwnTransponder: feed.hearsOwnTransponder,
      own,
      targets: picture.targets,
      limits: this.#terms.limits,
    });
    const next = reduceAisAlerts(alerts, watch, now);
    this.#deps.speaker.play(chooseAlarmTone(next, now));
    const isUnderWay = this.#isUnderWay(own, now);
    this.#sight.set({ now, picture, watch, alerts: next, lastAisAt, sourceLabel, isUnderWay });
  }
}

/** An empty picture stays the same object for as long as it says the same. */
function unlessStill(before: AisPicture, next: AisPicture): AisPicture {
  const isEmpty = [before, next].every(
    ({ targets, aids }) => targets.length === 0 && aids.length === 0,
  );
  const isSame = (['isLayerShown', 'isFeedOpen', 'hiddenOwnMmsi'] as const).every(
    (name) => before[name] === next[name],
  );
  return isEmpty && isSame ? before : next;
}
