import { type BridgeResult, err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type { DiscoveryResult } from '../../../src/instruments/feeds/feed-records.ts';
import { InstrumentSearch } from './detection/nmea-discovery.ts';

/** The search that a user starts in the settings: one at a time, for all windows together. */
export class UserSearch {
  readonly #newSearch: () => Pick<InstrumentSearch, 'run' | 'stop'>;
  #running: Pick<InstrumentSearch, 'run' | 'stop'> | null = null;

  constructor(
    newSearch: () => Pick<InstrumentSearch, 'run' | 'stop'> = () => new InstrumentSearch(),
  ) {
    this.#newSearch = newSearch;
  }

  async run(): Promise<BridgeResult<DiscoveryResult>> {
    if (this.#running) return err('busy', 'a search is already running');
    this.#running = this.#newSearch();
    try {
      return ok(await this.#running.run());
    } finally {
      this.#running = null;
    }
  }

  /** The search then answers what it has found. */
  stop(): void {
    this.#running?.stop();
  }
}
