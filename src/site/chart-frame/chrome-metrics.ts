/** What the frame around the chart measures of itself, in CSS pixels. */

export type ChromeRegime = 'compact' | 'regular';

export interface ChromeMeasures {
  width: number;
  height: number;
  /** The height of the row of buttons in the upper corners. */
  row: number;
  /** The height of that row and of what stands below it in the middle. */
  top: number;
  bottom: number;
  footer: number;
  /** Of the small print: less than the frame's beside an open panel. */
  footerWidth: number;
  /** On what the column of controls stands: the small print as high as it is without a panel. */
  controlsFoot: number;
  railWidth: number;
  railHeight: number;
  /** Of the column of controls. */
  controls: number;
  controlsWidth: number;
}

export interface ChromeMetrics {
  width: number;
  height: number;
  regime: ChromeRegime;
  /** A phone on its side: what else stands in the middle leaves the leading half to the rail. */
  isLow: boolean;
  /** Both columns of controls, as they stand beside a phone's open panel, would lie on each other. */
  isCrowded: boolean;
  topChromeHeight: number;
  bottomChromeHeight: number;
  footerHeight: number;
  controlsFoot: number;
  /**
   * The width at the trailing edge that belongs to the controls, with the man-overboard button at their
   * foot. Whatever is put over the chart ends before it: nothing ever lies over that button.
   */
  controlsWidth: number;
  /** The height left for the rail on the leading side. */
  railBand: number;
  /** The same while an alarm stands in it: on an upright phone, the boat and what comes near stay free. */
  alarmBand: number;
  /** Where that height begins, from the chart's upper edge. */
  railTop: number;
  isRailMeasured: boolean;
  /** The width and height that the rail really takes. */
  railWidth: number;
  railHeight: number;
  hostsProvenanceRail: boolean;
  marginaliaScale: number;
}

export const NOTHING_MEASURED: ChromeMeasures = {
  width: 0,
  height: 0,
  row: 0,
  top: 0,
  bottom: 0,
  footer: 0,
  footerWidth: 0,
  controlsFoot: 0,
  railWidth: 0,
  railHeight: 0,
  controls: 0,
  controlsWidth: 0,
};

const REGULAR_FROM_PX = 600;
const LEAST_RAIL_BAND_PX = 120;
const SPACING_PX = 8;
const EDGE_PX = 12;
const LOW_UNDER_PX = 500;
const PROVENANCE_PX = 190;
const RAIL_BESIDE_PROVENANCE_PX = 450;
/** Smaller changes would redraw the frame for the rounding of its own layout. */
const DEAD_BAND_PX = 0.5;

export function chromeRegime(width: number, height: number): ChromeRegime {
  const isMeasured = [width, height].every((side) => Number.isFinite(side) && side > 0);
  return isMeasured && Math.min(width, height) >= REGULAR_FROM_PX ? 'regular' : 'compact';
}

export function chromeMetrics(measures: ChromeMeasures, mobStanding: boolean): ChromeMetrics {
  const { width, height, row, top, bottom, footer } = measures;
  const regime = chromeRegime(width, height);
  const isWide = width >= REGULAR_FROM_PX;
  const isLow = isWide && height < LOW_UNDER_PX;
  const around = isLow ? row + EDGE_PX + footer : top + bottom;
  const whole = height - around - 2 * SPACING_PX;
  const belowBoat = isWide ? whole : height / 2 - bottom - 4 * SPACING_PX;
  const alarmBand = Math.max(LEAST_RAIL_BAND_PX, belowBoat);
  // The boat stands between the rail and the way back to who fell over board.
  const railBand = mobStanding ? alarmBand : Math.max(LEAST_RAIL_BAND_PX, whole);
  return {
    width,
    height,
    regime,
    isLow,
    isCrowded: EDGE_PX + row + measures.controls + SPACING_PX + measures.controlsFoot > height,
    topChromeHeight: top,
    bottomChromeHeight: bottom,
    footerHeight: footer,
    controlsFoot: measures.controlsFoot,
    controlsWidth: measures.controlsWidth + EDGE_PX,
    railBand,
    alarmBand,
    railTop: height - (isLow ? footer : bottom) - SPACING_PX - railBand,
    isRailMeasured: top > 0 && bottom > 0,
    railWidth: measures.railWidth,
    railHeight: measures.railHeight,
    hostsProvenanceRail:
      regime === 'regular' && railBand - PROVENANCE_PX >= RAIL_BESIDE_PROVENANCE_PX,
    marginaliaScale: regime === 'regular' ? 1.75 : 1,
  };
}

/** The kept measures, unless the new ones differ by what can be seen. */
export function settleMeasures(kept: ChromeMeasures, taken: ChromeMeasures): ChromeMeasures {
  const isWhole = taken.footerWidth >= taken.width - DEAD_BAND_PX;
  const next = { ...taken, controlsFoot: isWhole ? taken.footer : kept.controlsFoot };
  const names = Object.keys(kept) as (keyof ChromeMeasures)[];
  return names.some((name) => Math.abs(kept[name] - next[name]) >= DEAD_BAND_PX) ? next : kept;
}

/** Heights for the style rules; one that isn't known yet stays unset, and their fall-back holds. */
export function chromeCssVariables(metrics: ChromeMetrics): Record<string, string> {
  const { topChromeHeight: top, bottomChromeHeight: bottom, footerHeight: footer } = metrics;
  const { controlsFoot: foot } = metrics;
  return {
    ...(top > 0 && { '--mirl-chrome-top-height': `${top}px` }),
    ...(bottom > 0 && { '--mirl-chrome-bottom-height': `${bottom}px` }),
    ...(footer > 0 && { '--mirl-chrome-footer-height': `${footer}px` }),
    ...(foot > 0 && { '--mirl-chrome-controls-foot': `${foot}px` }),
    ...(metrics.isRailMeasured && { '--mirl-chrome-rail-band': `${metrics.railBand}px` }),
  };
}
