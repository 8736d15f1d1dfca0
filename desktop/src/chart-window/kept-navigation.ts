import { isRecord, membersOf, parseJson } from '../../../src/lib/unknown-values.ts';

/**
 * What the chart page was steering by, kept for the page that a recovery puts in its place. Only
 * that page gets it, and once: a boat must not be steered by what somebody did yesterday.
 */
export class NavigationKeeper {
  readonly #told: (text: string | null) => void;
  #text: string | null = null;
  #announced: string | null = null;
  #recovered = false;
  #answered = false;

  /** `told` hears what is navigated, and null when nothing is any more. */
  constructor(told: (text: string | null) => void = () => {}) {
    this.#told = told;
  }

  keep(raw: unknown, maxChars: number): boolean {
    if (typeof raw !== 'string' || raw === '' || raw.length > maxChars) return false;
    this.#text = raw;
    this.#told(partsOf(parseJson(raw)).length > 0 ? raw : null);
    return true;
  }

  /** The page that is about to load this address takes up what an earlier launch has left. */
  goOn(text: string, address: string): void {
    this.#text = text;
    this.reloading(address);
  }

  /** A recovery is about to load this address. */
  reloading(address: string): void {
    this.#announced = address;
  }

  pageStarted(address: string): void {
    this.#recovered = this.#announced === address;
    this.#announced = null;
    this.#answered = false;
    if (this.#recovered) return;
    this.#text = null;
    this.#told(null);
  }

  resume(): { text: string | null; recovered: boolean } {
    const first = this.#recovered && !this.#answered;
    this.#answered = true;
    return { text: first ? this.#text : null, recovered: this.#recovered };
  }
}

/** What a kept text was about, for the log: it tells no places. */
export function describeNavigation(text: string | null): string {
  if (text === null) return 'nothing was kept';
  const kept = parseJson(text);
  if (!isRecord(kept)) return 'something it could not read';
  return partsOf(kept).join(', ') || 'nothing being navigated';
}

function partsOf(kept: unknown): string[] {
  const { following, leg, route, mob } = membersOf(kept);
  return [
    ...(following === true ? ['FOLLOW'] : []),
    ...(isRecord(leg) ? [leg.markId === null ? 'a GO TO point' : 'a leg to a saved mark'] : []),
    ...(isRecord(route) ? ['the route it was following'] : []),
    ...(typeof mob === 'string' ? ['a mark for a man overboard'] : []),
  ];
}
