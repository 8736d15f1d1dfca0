import { isValidPosition, LIVE_FIX_TUNING } from '../../instruments/position-fix/live-bearing.ts';
import type { Position } from '../../lib/geodesy.ts';
import type { ContextMenuItem } from '../chart-frame/context-menu/menu-highlight.ts';
import { MEASURE_MENU_WORDS as WORDS } from './measure-words.ts';
import { canAddPoint, type MeasureState } from './measurement.ts';

export interface MeasureMenuInput {
  state: MeasureState;
  /** Null when the menu was opened on no place of the chart. */
  target: Position | null;
  /** The boat, as she stands when she is asked for. */
  boat(): { fix: (Position & { at: number }) | null; isLocating: boolean; now: number };
  startAt(point: Position): void;
  finishAt(point: Position): void;
  appendAt(point: Position): void;
}

/** What the menu of a point on the chart offers for measuring. */
export function measureMenuItems(input: MeasureMenuInput): ContextMenuItem[] {
  const { state, target, boat, startAt, finishAt, appendAt } = input;
  const isPlaced = state.kind === 'placed';
  const isFull = isPlaced && !canAddPoint(state);
  const block = measureFromPositionBlock(boat());
  const at = (act: (point: Position) => void) => ({
    disabled: target === null,
    onSelect: () => target && act(target),
  });
  return [
    ...(state.kind === 'placing'
      ? [{ id: 'measure-finish', label: WORDS.finish, ...at(finishAt) }]
      : []),
    ...(isPlaced
      ? [
          {
            id: 'measure-add-here',
            label: blocked(WORDS.add, isFull ? WORDS.full : null),
            ...at(appendAt),
            ...(isFull && { disabled: true }),
          },
        ]
      : []),
    { id: 'measure-start', label: isPlaced ? WORDS.startAgain : WORDS.start, ...at(startAt) },
    {
      id: 'measure-from-position',
      label: blocked(WORDS.fromPosition, block),
      disabled: block !== null,
      onSelect: () => {
        // Read again when the entry is chosen: the menu may have stood open for a while.
        const now = boat();
        if (now.fix && measureFromPositionBlock(now) === null) startAt(now.fix);
      },
    },
  ];
}

const blocked = (label: string, reason: string | null): string =>
  reason ? `${label} — ${reason}` : label;

function measureFromPositionBlock({ fix, isLocating, now }: ReturnType<MeasureMenuInput['boat']>) {
  if (!isLocating) return WORDS.notLocating;
  const isLive =
    fix && isValidPosition(fix) && Math.abs(now - fix.at) <= LIVE_FIX_TUNING.liveFixMaxAgeMs;
  return isLive ? null : WORDS.noFix;
}
