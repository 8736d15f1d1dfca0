import type { MapSourceDataEvent, Map as RendererMap } from 'maplibre-gl';

/** How often a chart is drawn while its tiles come in. */
const FRAME_EVERY_MS = 600;
/** How long the first tile may take. */
const FIRST_TILE_MS = 2_000;
/** Tiles that take longer hold up nothing that others draw on the chart. */
const LONGEST_MS = 6_000;

/**
 * While a chart fills in, each half-finished frame holds up the tiles that are still to come. It is
 * drawn less often then, unless the user moves it. Only the first tile is shown at once: with it the
 * graphics card learns to draw all others, which takes longer than to lay them out.
 */
export class FillingPace {
  readonly #map: Pick<RendererMap, 'areTilesLoaded' | 'isMoving' | 'on' | 'off' | 'triggerRepaint'>;
  readonly #sourceId: string;
  #endsAt = Number.NEGATIVE_INFINITY;
  #nextAt = Number.NEGATIVE_INFINITY;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    map: Pick<RendererMap, 'areTilesLoaded' | 'isMoving' | 'on' | 'off' | 'triggerRepaint'>,
    sourceId: string,
  ) {
    this.#map = map;
    this.#sourceId = sourceId;
  }

  begin(): void {
    const now = performance.now();
    this.#endsAt = now + LONGEST_MS;
    this.#nextAt = now + FIRST_TILE_MS;
    this.#map.on('sourcedata', this.#onTile);
  }

  end(): void {
    this.#endsAt = Number.NEGATIVE_INFINITY;
    this.#map.off('sourcedata', this.#onTile);
    clearTimeout(this.#timer);
  }

  readonly skipsFrame = (): boolean => {
    const now = performance.now();
    if (now > this.#endsAt) return false;
    const restMs = this.#nextAt - now;
    if (restMs <= 0 || this.#map.isMoving() || this.#map.areTilesLoaded()) {
      this.#nextAt = now + FRAME_EVERY_MS;
      return false;
    }
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#map.triggerRepaint(), restMs);
    return true;
  };

  readonly #onTile = ({ tile, sourceId }: MapSourceDataEvent) => {
    if (!tile || sourceId !== this.#sourceId) return;
    this.#map.off('sourcedata', this.#onTile);
    this.#nextAt = Number.NEGATIVE_INFINITY;
    this.#map.triggerRepaint();
  };
}
