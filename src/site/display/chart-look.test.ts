/*
 * Checks the class name, colour table and paper surface that `chartLook` derives from theme, red
 * night and e-ink mode together.
 */
import { expect, it } from 'vitest';
import { chartLook } from './chart-look.ts';

// Red night turns day into the night theme on a lit screen; on paper, as the last row shows, the
// palette stays standard.
it.each([
  { theme: 'dusk', red: false, eink: 'off', look: ['theme-standard chart-dusk', 'DUSK', null] },
  { theme: 'day', red: true, eink: 'off', look: ['theme-rednight chart-night', 'NIGHT', null] },
  {
    theme: 'dusk',
    red: false,
    eink: 'mono',
    look: ['theme-standard chart-day', 'EINK_MONO', 'mono'],
  },
  {
    theme: 'dusk',
    red: false,
    eink: 'colour',
    look: ['theme-standard chart-day', 'EINK_COLOR', 'colour'],
  },
  {
    theme: 'night',
    red: true,
    eink: 'mono',
    look: ['theme-standard chart-night', 'EINK_NIGHT', 'night'],
  },
] as const)('$theme, red night $red, e-ink $eink', ({ theme, red, eink, look }) => {
  const { className, colourTable, eink: surface } = chartLook(theme, red, eink);
  expect([className, colourTable, surface]).toEqual(look);
});
