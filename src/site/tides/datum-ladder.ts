import type { DatumMap } from './station-bundle.ts';

/** The datums that a station's heights are told on, highest first. */
const DATUM_LADDER = [
  ['MHHW', 'Mean higher high water'],
  ['MHW', 'Mean high water'],
  ['MSL', 'Mean sea level'],
  ['MLW', 'Mean low water'],
  ['MLLW', 'Mean lower low water — the chart datum'],
] as const;

export type DatumName = (typeof DATUM_LADDER)[number][0];

export interface DatumLadder {
  rungs: readonly { name: DatumName; meaning: string; metersAboveMLLW: number }[];
}

/** A station's datums over chart datum; null for a station whose chart datum isn't known. */
export function buildDatumLadder(datums: DatumMap | null): DatumLadder | null {
  const chartDatum = datums?.MLLW;
  if (!datums || chartDatum === undefined) return null;
  const rungs = DATUM_LADDER.flatMap(([name, meaning]) => {
    const meters = datums[name];
    return meters === undefined ? [] : [{ name, meaning, metersAboveMLLW: meters - chartDatum }];
  });
  return { rungs };
}

export const datumRungHeight = (ladder: DatumLadder | null, name: DatumName): number | null =>
  ladder?.rungs.find((rung) => rung.name === name)?.metersAboveMLLW ?? null;
