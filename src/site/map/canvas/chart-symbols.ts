import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import type { SymbolFamily } from '../../../portrayal/style/chart-style.ts';
import type { ChartSettings } from './chart-settings.ts';
import { getsDarker } from './repainted-ground.ts';
import {
  collectLayerImageIds,
  loadS52SymbolImages,
  type SymbolImageProgress,
  stopSymbolImages,
} from './symbol-images.ts';

export interface SymbolState {
  /** The family that the chart shows. */
  symbolFamily: SymbolFamily;
  symbolFamilyPending: boolean;
  symbolFamilyError: string | null;
  symbolRetheme: SymbolImageProgress | null;
  symbolRethemeError: string | null;
}

/** The chart whose symbols are kept here. */
interface SymbolChart {
  map: RendererMap;
  state(): SymbolState;
  change(state: Partial<SymbolState>): void;
  /** What is on the map: its symbols are redrawn first. */
  layers(): readonly LayerSpecification[];
  /** Brings the layers to the family of the state. */
  reconcile(): void;
}

/** The brightest colour of the day becomes no brighter than what is written at night. */
const DIMMED = 'brightness(0.35)';

const COLOUR_TABLE_LABELS: Readonly<Record<ColourTableName, string>> = {
  DAY: 'Day',
  DUSK: 'Dusk',
  NIGHT: 'Night',
  EINK_COLOR: 'E-ink colour',
  EINK_MONO: 'E-ink mono',
  EINK_NIGHT: 'E-ink night',
};

/** Brings a chart's symbols to the colours and to the family that its settings ask for. */
export class ChartSymbols {
  readonly #chart: SymbolChart;
  #familyRun = 0;
  #redrawRun = 0;

  constructor(chart: SymbolChart) {
    this.#chart = chart;
  }

  /** To be told after the layers have followed the settings. */
  apply(previous: ChartSettings, settings: ChartSettings): void {
    const isRecoloured = settings.colourTable !== previous.colourTable;
    const asksFamily =
      settings.symbolFamily !== previous.symbolFamily ||
      settings.symbolFamilyAttempt !== previous.symbolFamilyAttempt;
    const isOtherFamily = settings.symbolFamily !== this.#chart.state().symbolFamily;
    if (asksFamily || (isRecoloured && isOtherFamily)) void this.#switchFamily(settings);
    if (isRecoloured && !isOtherFamily) {
      const dims = getsDarker(previous.colourTable, settings.colourTable);
      void this.#redraw(settings.colourTable, dims);
    }
  }

  stop(): void {
    this.#familyRun += 1;
    this.#redrawRun += 1;
    stopSymbolImages(this.#chart.map);
  }

  /** The chart keeps its symbols until those of the other family are there. */
  async #switchFamily({ symbolFamily, colourTable }: ChartSettings): Promise<void> {
    const chart = this.#chart;
    this.#familyRun += 1;
    const run = this.#familyRun;
    if (symbolFamily === chart.state().symbolFamily) {
      chart.change({ symbolFamilyPending: false, symbolFamilyError: null });
      return;
    }
    chart.change({ symbolFamilyPending: true, symbolFamilyError: null });
    try {
      await loadS52SymbolImages(chart.map, colourTable, symbolFamily);
      if (run !== this.#familyRun) return;
      chart.change({ symbolFamily, symbolFamilyPending: false });
      chart.reconcile();
      // The switch has taken over from a redraw that may have been at work.
      void this.#redraw(colourTable);
    } catch (error) {
      if (run !== this.#familyRun) return;
      console.warn('[ChartCanvas] symbol-family switch failed', symbolFamily, error);
      const symbolFamilyError = error instanceof Error ? error.message : String(error);
      chart.change({ symbolFamilyPending: false, symbolFamilyError });
    }
  }

  /** Symbols keep their old colours until they are drawn anew; a darker chart is dimmed for so long. */
  async #redraw(colourTable: ColourTableName, dims = false): Promise<void> {
    const chart = this.#chart;
    const { style } = chart.map.getCanvas();
    style.filter = dims ? DIMMED : '';
    const label = COLOUR_TABLE_LABELS[colourTable];
    this.#redrawRun += 1;
    const run = this.#redrawRun;
    const isCurrent = () => run === this.#redrawRun;
    // Sea and land change first: they are what is too bright at night.
    await chart.map.once('render');
    if (!isCurrent()) return;
    try {
      const { symbolFamily } = chart.state();
      const result = await loadS52SymbolImages(chart.map, colourTable, symbolFamily, {
        drawable: collectLayerImageIds(chart.layers()),
        onProgress: (progress) => {
          const symbolRetheme = progress.done < progress.total ? progress : null;
          if (isCurrent()) chart.change({ symbolRetheme });
        },
      });
      if (!isCurrent() || result.aborted) return;
      const { failed } = result;
      if (failed > 0) {
        console.warn('[ChartCanvas] symbol re-theme left images on the old palette', result);
      }
      const symbols = failed === 1 ? 'symbol' : 'symbols';
      const symbolRethemeError =
        failed > 0 ? `${failed} chart ${symbols} could not be redrawn for ${label}` : null;
      chart.change({ symbolRetheme: null, symbolRethemeError });
    } catch (error) {
      if (!isCurrent()) return;
      console.warn('[ChartCanvas] symbol re-theme failed', error);
      const symbolRethemeError = `The chart symbols could not be redrawn for ${label}`;
      chart.change({ symbolRetheme: null, symbolRethemeError });
    } finally {
      if (dims && isCurrent()) {
        chart.map.triggerRepaint();
        await chart.map.once('render');
      }
      if (isCurrent()) style.filter = '';
    }
  }
}
