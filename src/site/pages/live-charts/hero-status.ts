/** How far the chart behind a headline has come; "charted" once charts are on the screen. */
export type HeroMapStatus = 'unavailable' | 'ready' | 'charted';
