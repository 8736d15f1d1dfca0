import type { SymbolFamily } from '../../../portrayal/style/chart-style.ts';

export const SYMBOL_FAMILY_LABELS: Readonly<Record<SymbolFamily, string>> = {
  s52: 'S-52',
  s101: 'S-101',
  zavo: 'ZAVO',
  raster: 'Paper',
};

const BLURBS: Readonly<Record<SymbolFamily, string>> = {
  s52: 'IHO S-52 Presentation Library — the standard ECDIS symbology.',
  s101: 'Official IHO S-101 Portrayal Catalogue artwork.',
  zavo: 'ZAVO house set — colour-true, simplified, badged.',
  raster: 'Paper — the traditional paper-chart portrayal.',
};

/** Whose symbols were asked for, and what became of it. */
export interface SymbologyState {
  requested: SymbolFamily;
  applied: SymbolFamily;
  /** A change is being drawn. */
  pending: boolean;
  error: string | null;
  rethemeError: string | null;
  /** Whether a chart is drawn. */
  drawn: boolean;
}

export interface SymbologyCaption {
  selection: SymbolFamily;
  caption: string;
  busy: boolean;
}

/** Never shows a family as chosen that is not on the chart. */
export function symbologyCaption(state: SymbologyState): SymbologyCaption {
  const { requested, applied, pending, error, rethemeError, drawn } = state;
  const wanted = SYMBOL_FAMILY_LABELS[requested];
  if (!drawn) {
    const caption = `Nothing is drawn, so no symbology is in force. ZAVO will use ${wanted} when a chart loads.`;
    return { selection: requested, caption, busy: false };
  }
  if (error !== null) {
    const caption = `${wanted} could not be loaded. Still drawing ${SYMBOL_FAMILY_LABELS[applied]}.`;
    return { selection: applied, caption, busy: pending };
  }
  if (pending) {
    return { selection: applied, caption: `Redrawing in ${wanted} — a few seconds.`, busy: true };
  }
  const caption =
    rethemeError === null
      ? BLURBS[applied]
      : `${rethemeError}; those still show the previous palette.`;
  return { selection: applied, caption, busy: false };
}
