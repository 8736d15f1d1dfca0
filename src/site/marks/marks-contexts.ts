import type { ChangeAnswer } from '../records/change-answer.ts';
import { neededContext } from '../ui/needed-context.ts';
import type { DroppedMark } from './DropCard.tsx';
import type { ShownItems } from './use-chart-visibility.ts';
import type { MarkSelectionController } from './use-mark-selection.ts';
import type { Waypoints } from './use-waypoints.ts';

// Apart from each other, so that a change of one concern draws nothing of the others anew.

export const [SavedMarksProvider, useSavedMarks] = neededContext<Waypoints>(
  'Only the chart screen has saved marks',
);

export const [ShownItemsProvider, useShownItems] = neededContext<ShownItems>(
  'Only the chart screen shows marks and routes',
);

export const [MarkSelectionProvider, useSelectedMarks] = neededContext<MarkSelectionController>(
  'Only the chart screen selects marks',
);

export interface MarkDrop {
  /** The mark that was just dropped, while its card is open. */
  dropped: DroppedMark | null;
  dismiss(): void;
  /** Saves the place under the name of its position, and opens the card for it. */
  dropMark(lat: number, lon: number): Promise<ChangeAnswer>;
}

export const [MarkDropProvider, useMarkDrop] = neededContext<MarkDrop>(
  'Only the chart screen drops marks',
);
