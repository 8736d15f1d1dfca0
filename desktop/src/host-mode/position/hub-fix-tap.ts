import type { FeedLineBatch } from '../../../../src/instruments/feeds/feed-records.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../../../../src/instruments/nmea/nmea-tuning.ts';
import { elapsedMs } from '../../../../src/lib/elapsed.ts';
import { toRadians } from '../../../../src/lib/geodesy.ts';
import { Listeners } from '../../../../src/lib/listeners.ts';
import { type JudgedFix, SourceReader } from '../../instruments/source-reader.ts';
import {
  eventOf,
  type HubFix,
  type HubFixEvent,
  type HubFixReading,
  type HubSource,
  noFix,
} from '../hub-fix.ts';
import { asPageFix, type PagePosition } from './page-fix-reader.ts';

/** Reads, for the phones, the instrument that this computer's chart follows. */
export class HubFixTap {
  readonly #now: () => number;
  readonly #staleAfterMs: number;
  readonly #listeners = new Listeners<HubFixEvent>();
  readonly #sourceListeners = new Listeners();
  #source: HubSource | null = null;
  #reader: SourceReader;
  #page: PagePosition | null = null;

  constructor(
    now: () => number = Date.now,
    staleAfterMs: number = NMEA_FIX_QUALITY_TUNING.staleAfterMs,
  ) {
    this.#now = now;
    this.#staleAfterMs = staleAfterMs;
    this.#reader = new SourceReader(now);
  }

  setSource(source: HubSource | null): void {
    const before = this.#source;
    this.#source = source;
    if (before?.id !== source?.id) {
      this.#reader = new SourceReader(this.#now);
      this.#page = null;
    }
    const isSame =
      before?.id === source?.id &&
      before?.label === source?.label &&
      before?.readInMain === source?.readInMain;
    if (!isSame) this.#sourceListeners.tell();
  }

  source(): HubSource | null {
    return this.#source;
  }

  readonly onSource = this.#sourceListeners.add;

  lines(lines: FeedLineBatch): void {
    if (!this.#source?.readInMain) return;
    const before = this.#reader.state.lastFix;
    this.#reader.accept(lines);
    if (this.#reader.state.lastFix !== before) this.#tell();
  }

  /** Answers whether it comes from the server that is followed. */
  pageFix(raw: unknown): boolean {
    const page = asPageFix(raw);
    if (!page || `signalk:${page.where}` !== this.#source?.id) return false;
    const [before, { fix }] = [this.#page, page];
    this.#page = fix;
    const isNews =
      fix && (before?.at !== fix.at || before.tier !== fix.tier || before.held !== fix.held);
    if (isNews) this.#tell();
    return true;
  }

  current(): HubFixReading {
    const source = this.#source;
    if (!source) return noFix({ why: 'noSource' });
    return source.readInMain ? this.#readHere(source) : this.#readByPage(source);
  }

  readonly subscribe = this.#listeners.add;

  #readHere(source: HubSource): HubFixReading {
    const { lastFix, lastRefusal, holdingSince } = this.#reader.state;
    if (lastRefusal && (!lastFix || lastRefusal.at >= lastFix.at)) {
      return noFix({ why: 'refused', said: lastRefusal.said });
    }
    if (!lastFix) return noFix({ why: 'noFixYet' });
    if (holdingSince !== null) return noFix({ why: 'held' });
    if (this.#isStale(lastFix.at)) return noFix({ why: 'stale' });
    return lastFix.tier === 'unusable'
      ? noFix({ why: 'unusable', at: lastFix.at, ...accuracyOf(lastFix), source })
      : { fix: toHubFix(lastFix, source) };
  }

  #readByPage(source: HubSource): HubFixReading {
    const page = this.#page;
    if (!page) return noFix({ why: 'noFixYet' });
    if (page.held) return noFix({ why: 'held' });
    if (this.#isStale(page.at)) return noFix({ why: 'stale' });
    const judged = { ...page, accuracyM: null };
    return page.tier === 'unusable'
      ? noFix({ why: 'unusable', at: page.at, ...accuracyOf(judged), source })
      : { fix: toHubFix(judged, source) };
  }

  #isStale(at: number): boolean {
    return elapsedMs(at, this.#now()) > this.#staleAfterMs;
  }

  #tell(): void {
    const event = eventOf(this.current());
    if (event) this.#listeners.tell(event);
  }
}

export function toHubFix(fix: JudgedFix, source: HubSource): HubFix {
  const { at, latitude, longitude, courseDegreesTrue, speedMps, tier } = fix;
  return {
    at,
    latitude,
    longitude,
    courseOverGroundTrue: courseDegreesTrue === null ? null : toRadians(courseDegreesTrue),
    speedOverGround: speedMps,
    ...accuracyOf(fix),
    quality: tier === 'ordinary' ? 'ordinary' : 'degraded',
    source,
  };
}

const accuracyOf = ({ accuracyM, basis }: Pick<JudgedFix, 'accuracyM' | 'basis'>) => ({
  accuracyM,
  accuracyBasis: accuracyM === null ? null : ('gst' as const),
  reportedRadiusM: null,
  qualityBasis: accuracyM === null ? basis : null,
});
