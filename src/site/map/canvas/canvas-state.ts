import type { TileProgress } from '../../../lib/map/tile-progress.ts';
import type { ValueStore } from '../../../lib/value-store.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import type { ChartBand } from '../../../portrayal/style/chart-bands.ts';
import type { SymbolFamily } from '../../../portrayal/style/chart-style.ts';
import type { MapMode } from './chart-settings.ts';
import type { SymbolImageProgress } from './symbol-images.ts';

/** How far the chart has come, and what it shows. */
export interface ChartCanvasState {
  bootStep: 'minting' | 'building' | 'styled' | 'layered';
  depthUnits: 'meters' | 'feet';
  band: ChartBand;
  zoom: number;
  mode: MapMode;
  ready: boolean;
  /** False while the browser gives the page no graphics; the canvas says so itself. */
  canDraw: boolean;
  symbolFamily: SymbolFamily;
  symbolFamilyPending: boolean;
  symbolFamilyError: string | null;
  tiles: ValueStore<TileProgress | null>;
  symbolRetheme: SymbolImageProgress | null;
  symbolRethemeError: string | null;
}

export interface CanvasView {
  center: { lng: number; lat: number };
  zoom: number;
  mode: MapMode;
  band: ChartBand;
  colorTable: ColourTableName;
}
