/*
 * Plans what to show from the position reading and renders an SVG whose lines still lack their
 * geometry. That comes with `draw`, which pictures the plan in the chart's current view and hands
 * the result to `paintOwnShip` together with the SVG element. `draw` sets no state, so painting by
 * itself causes no render. It is made anew when the plan, the switches or the trail change, and
 * `useMapMoves` is then given the new one.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { type CSSProperties, useCallback, useId, useMemo, useRef, useState } from 'react';
import { screenView } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useDisplay } from '../display/display-context.ts';
import { ownShipColours } from '../display/own-ship-colours.ts';
import { useEinkStillReading } from '../display/use-eink-still-reading.ts';
import { useMapMoves } from '../map/overlays/use-map-moves.ts';
import { useWholeFigures } from '../map/overlays/use-whole-figures.ts';
import { usePositionReading } from '../position/use-boat-position.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import styles from './OwnShip.module.css';
import { createTrailPicture, pictureOwnShip, type TrailSegments } from './own-ship-picture.ts';
import { planCogLine, planOwnShipMarker, planRangeRings } from './own-ship-plan.ts';
import { paintOwnShip } from './paint-own-ship.ts';

/**
 * One array for all renders: a literal `[]` as the default would be new each time and would make a
 * new `draw` on every render.
 */
const NO_TRAIL: TrailSegments = [];

/** Round the place of the boat; the tip of the arrow is there. */
const DOT = 'M-10.5,0a10.5,10.5 0 1 0 21,0a10.5,10.5 0 1 0 -21,0Z';
/**
 * Unturned it points up the screen: from the tip at 0,0 the tail runs down to y = 45.75, with a
 * notch at 36.
 */
const ARROW = 'M0,0L12.75,45.75L0,36L-12.75,45.75Z';

/**
 * The boat, how sure her place is, the range around her, the line ahead and the trail behind. They
 * lie over the map: within it, every fix would make the renderer draw the whole chart anew.
 */
export function OwnShip({ trail = NO_TRAIL }: { trail?: TrailSegments }) {
  const { map } = useChartScreen();
  const { look } = useDisplay();
  const [boatColour] = usePreference(PREFERENCES.boatColour);
  const [wantsRings] = usePreference(PREFERENCES.rangeRings);
  const [wantsCogLine] = usePreference(PREFERENCES.cogLine);
  const reading = useEinkStillReading(usePositionReading(), map, look.eink !== null);
  const ship = useMemo(() => planOwnShipMarker(reading), [reading]);
  const rings = planRangeRings(ship, wantsRings);
  const cogLine = planCogLine(ship, wantsCogLine);

  const drawing = useRef<SVGSVGElement>(null);
  // React calls `createTrailPicture` as the initialiser and keeps the function it returns, so
  // every `draw` of this mount uses the same one.
  const [pictureTrail] = useState(createTrailPicture);
  const draw = useCallback(
    (chart: RendererMap) => {
      // There is no SVG as long as the component renders null for want of a map.
      if (!drawing.current) return;
      const view = screenView(chart);
      const shown = { rings: rings === 'drawn', cogLine: cogLine === 'drawn' };
      // Without a ship to draw the picture is null, yet the trail is still painted.
      const picture = ship.draw ? pictureOwnShip(view, ship, shown) : null;
      paintOwnShip(drawing.current, picture, pictureTrail(view, trail));
    },
    [ship, rings, cogLine, trail, pictureTrail],
  );
  useMapMoves(map, draw);
  useWholeFigures(map, drawing);

  // Keeps the `href` targets of two instances on one page apart.
  const id = useId();
  const { hull, keyline, track } = ownShipColours(look, boatColour);
  const colours = { '--hull': hull, '--keyline': keyline, '--track': track } as CSSProperties;
  // Stands below the hooks, because React needs them called in the same order whether or not there
  // is a map.
  if (!map) return null;
  return (
    <svg
      ref={drawing}
      className={styles.drawing}
      style={colours}
      aria-hidden="true"
      data-testid="chart.ownShip"
      data-ship={ship.draw ? (ship.stale ? 'stale' : 'current') : ship.reason}
      data-rings-standing={rings}
      data-cog-line={cogLine}
    >
      <defs>
        <path id={`${id}trail`} data-part="trail" />
        <path id={`${id}rings`} data-part="rings" />
        <path id={`${id}cog`} data-part="cog-line" />
        <circle id={`${id}accuracy`} data-part="accuracy" />
      </defs>
      <TwoTone line={`${id}trail`} className={styles.trail} />
      <TwoTone line={`${id}rings`} className={styles.rings} />
      {[1, 2, 3, 4].map((ring) => (
        <text key={ring} className={styles.label} />
      ))}
      <TwoTone line={`${id}cog`} className={styles.cogLine} />
      <g data-part="mark" className={styles.mark} visibility="hidden">
        <TwoTone line={`${id}accuracy`} className={styles.accuracy} />
        <path
          data-part="glyph"
          className={styles.glyph}
          d={ship.draw && ship.courseDegreesTrue !== null ? ARROW : DOT}
        />
      </g>
    </svg>
  );
}

/** A line that stands out from light water and from dark land. */
const TwoTone = ({ line, className }: { line: string; className?: string }) => (
  <g className={className}>
    <use href={`#${line}`} className={styles.casing} />
    <use href={`#${line}`} />
  </g>
);
