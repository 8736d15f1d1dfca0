import type { ReactNode } from 'react';
import { type NightWatchElement, nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { classes } from '../ui/classes.ts';

export type ChromeAnchor =
  | 'top'
  | 'top-leading'
  | 'top-trailing'
  | 'bottom'
  | 'bottom-leading'
  | 'bottom-trailing'
  | 'center';

/** What lies over what, lowest first, stands in chart-chrome.css. */
export type ChromeLayerName =
  | 'top-cluster'
  | 'scale-bar'
  | 'rail'
  | 'ais-card'
  | 'control-column'
  | 'bottom-strip'
  | 'daily-banner'
  | 'inspect'
  | 'panel'
  | 'dock'
  | 'progress'
  | 'mob'
  | 'question'
  | 'mob-button';

/** Covers the whole frame; only the controls in it take the pointer, and none in an inert one. */
export function ChromeLayer({
  layer,
  anchor,
  inert = false,
  className,
  nightWatch,
  children,
}: {
  layer: ChromeLayerName;
  anchor: ChromeAnchor;
  inert?: boolean;
  className?: string;
  nightWatch?: NightWatchElement;
  children: ReactNode;
}) {
  return (
    <div
      className={classes('mirl-chrome-layer', className)}
      data-layer={layer}
      data-anchor={anchor}
      data-inert={inert || undefined}
      {...nightWatchAttribute(nightWatch)}
    >
      {children}
    </div>
  );
}
