import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import type { ChromeAnchor } from '../../chart-frame/ChromeLayer.tsx';

type Corner = Extract<ChromeAnchor, `${string}-${string}`>;

/** The corner of the chart that lies farthest from what a card tells of. */
export function cardCorner(
  at: ScreenPoint | null,
  { width, height }: { width: number; height: number },
): Corner {
  if (!at || !(width > 0) || !(height > 0)) return 'bottom-trailing';
  const isLow = at.y > height / 2;
  const isRight = at.x > width / 2;
  return `${isLow ? 'top' : 'bottom'}-${isRight ? 'leading' : 'trailing'}`;
}
