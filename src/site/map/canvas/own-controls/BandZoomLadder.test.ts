/*
 * Checks the ladder's conversion between zoom and position in both directions, including values
 * outside the span, which are held to its ends.
 */
import { expect, it } from 'vitest';
import { ladderPosition, ladderSpan, ladderZoom } from './BandZoomLadder.tsx';

it('stands for all zooms, or for those of one band', () => {
  const whole = ladderSpan('continuous', 'Harbor');
  const coastal = ladderSpan('chart', 'Coastal');
  expect([ladderPosition(11, whole), ladderPosition(3, whole), ladderPosition(8, coastal)]).toEqual(
    [0.5, 0, 0],
  );
  expect([ladderZoom(-1, coastal), ladderZoom(0.5, whole), ladderZoom(2, coastal)]).toEqual([
    9, 11, 12,
  ]);
});
