import { poiAnswerTruncated } from '../backend/transports/poi-answer.ts';
import type { PoiError } from '../backend/transports/poi-transport.ts';
import type { MarinaLayerState } from './marina-finder.ts';

const CAPTIONS = {
  unavailable: 'Charted marinas are not available in this build.',
  idle: "Marinas and yacht harbours as the hydrographic office charts them — from the ENC's own facility records, not a directory.",
  tooCoarse: 'Zoom in to load charted marinas — this layer draws at approach scale and closer.',
  loading: 'Looking for charted marinas…',
  failed: 'Charted marinas could not be loaded.',
  none: 'No marinas are charted in this view.',
  one: '1 charted marina in this view.',
  some: (count: number) => `${count} charted marinas in this view.`,
  more: (count: number, total: number) =>
    `Showing ${count} of ${total} charted marinas in this view. The rest are not drawn; zoom in to see fewer, in full.`,
} as const;

const FAILURES: Partial<Record<PoiError['code'], string>> = {
  coverage_indeterminate:
    'ZAVO could not confirm which charts cover this view, so it cannot say what is charted here. This is not an answer about marinas.',
  quota: "ZAVO's marina allowance for this month is used up. The layer works again next month.",
  rate: 'Too many marina lookups just now. Pause a moment and the layer will fill in.',
};

/** How the marinas on the chart fare, for the switch that shows them. */
export function marinaLayerCaption(layer: MarinaLayerState, isAvailable: boolean): string {
  if (!isAvailable) return CAPTIONS.unavailable;
  const { status, answer, error, pois } = layer;
  switch (status) {
    case 'idle':
      return CAPTIONS.idle;
    case 'too-coarse':
      return CAPTIONS.tooCoarse;
    case 'loading':
      return CAPTIONS.loading;
    case 'failed':
      return error ? (FAILURES[error.code] ?? error.message) : CAPTIONS.failed;
  }
  if (!answer) return CAPTIONS.tooCoarse;
  const { coverage, totalCount } = answer;
  const isCovered = coverage.state === 'covered';
  if (coverage.state === 'none' || (pois.length === 0 && !isCovered)) return coverage.message;
  if (pois.length === 0) return CAPTIONS.none;
  const count = poiAnswerTruncated(answer)
    ? CAPTIONS.more(pois.length, totalCount)
    : pois.length === 1
      ? CAPTIONS.one
      : CAPTIONS.some(pois.length);
  return isCovered ? count : `${count} ${coverage.message}`;
}
