const SCROLLS = ['auto', 'scroll', 'overlay'];
const MARGIN_PX = 8;

/** What the element scrolls in; null when nothing does. */
export function scrollContainerOf(inner: HTMLElement): HTMLElement | null {
  let element = inner.parentElement;
  while (element && !SCROLLS.includes(getComputedStyle(element).overflowY)) {
    element = element.parentElement;
  }
  return element;
}

/**
 * Scrolls a panel to one of its parts: no further than needed, or to its top. The browser's own
 * `scrollIntoView` would push the whole chart aside for a panel that is still sliding in.
 */
export function bringIntoSight(part: HTMLElement, to: 'nearest' | 'top' = 'nearest'): void {
  const container = scrollContainerOf(part);
  if (!container) return;
  const [seen, wanted] = [container.getBoundingClientRect(), part.getBoundingClientRect()];
  // What lies over the container's upper edge, such as a title that stays.
  const covered = Number.parseFloat(getComputedStyle(container).scrollPaddingTop) || 0;
  const above = wanted.top - MARGIN_PX - seen.top - covered;
  const below = wanted.bottom + MARGIN_PX - seen.bottom;
  if (to === 'top' || above < 0) container.scrollTop += above;
  else if (below > 0) container.scrollTop += Math.min(below, above);
}
