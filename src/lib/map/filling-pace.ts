import type { Map as RendererMap } from 'maplibre-gl';

/** How often a chart is drawn while its tiles come in. */
const FRAME_EVERY_MS = 600;
/** Tiles that take longer hold up nothing that others draw on the chart. */
const LONGEST_MS = 6_000;

/**
 * While a chart fills in, each half-finished frame holds up the tiles that are still to come. It is
 * drawn less often then, unless the user moves it.
 */
export class FillingPace {
  readonly #map: Pick<RendererMap, 'areTilesLoaded' | 'isMoving' | 'triggerRepaint'>;
  #endsAt = Number.NEGATIVE_INFINITY;
  #drawnAt = Number.NEGATIVE_INFINITY;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(map: Pick<RendererMap, 'areTilesLoaded' | 'isMoving' | 'triggerRepaint'>) {
    this.#map = map;
  }

  begin(): void {
    this.#endsAt = performance.now() + LONGEST_MS;
  }

  end(): void {
    this.#endsAt = Number.NEGATIVE_INFINITY;
    clearTimeout(this.#timer);
  }

  readonly skipsFrame = (): boolean => {
    const now = performance.now();
    if (now > this.#endsAt) return false;
    const restMs = this.#drawnAt + FRAME_EVERY_MS - now;
    if (restMs <= 0 || this.#map.isMoving() || this.#map.areTilesLoaded()) {
      this.#drawnAt = now;
      return false;
    }
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#map.triggerRepaint(), restMs);
    return true;
  };
}
