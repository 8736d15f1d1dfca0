/*
 * Draws a decorative coast as stacked layers: a still one with glow and grid, a drifting one with
 * land, contours, marks and soundings, and a flash over the lamp. The tables at the top hold
 * coordinates in one shared 700 by 560 box, which is what keeps the layers in register. Their
 * entries also supply React's keys, so the value used as a key must stay unique within its table.
 */
import { useId } from 'react';
import styles from './AuthChartArt.module.css';

/**
 * Listed from the left edge outwards, each fainter than the one before. The opacity is the key, so
 * two contours may not share one.
 */
const CONTOURS = [
  { opacity: 0.5, path: 'M168-20c26 74-22 118 10 190s64 96 40 168-54 106-20 246' },
  { opacity: 0.38, path: 'M232-20c34 80-14 126 22 196s78 104 50 178-58 112-18 230' },
  { opacity: 0.28, path: 'M318-20c30 84-8 134 34 206s74 110 42 184-44 108-8 214' },
  { opacity: 0.2, path: 'M428-20c24 90 0 140 40 214s58 116 30 190-24 100 6 200' },
  { opacity: 0.13, path: 'M556-20c16 94 8 146 38 220s38 120 18 194-6 96 14 190' },
];

/** Pairs along the fairway, from seaward in: x and y of each mark. */
const RED_MARKS = [
  [548, 505],
  [462, 436],
  [390, 356],
  [333, 268],
  [294, 172],
] as const;
/**
 * Same order and length as the red marks, since a pair is matched by its position. The last pair,
 * 294,172 and 338,156, has its middle at 316,164, and the track passes within a few units of it.
 */
const GREEN_MARKS = [
  [588, 468],
  [500, 398],
  [430, 322],
  [376, 240],
  [338, 156],
] as const;

/**
 * Depth, then x and y of the figure. The depth is the key, so each number may appear once.
 */
const SOUNDINGS = [
  [3, 146, 322],
  [7, 206, 122],
  [5, 236, 416],
  [12, 292, 72],
  [16, 330, 470],
  [14, 408, 200],
  [24, 500, 110],
  [27, 528, 320],
  [33, 634, 214],
] as const;

/**
 * Degrees of turn about the lamp, 22 apart; negative ones point upwards, as y grows downwards.
 * Each ray runs from 8 to 40 units out, so the one at -34 ends near 131,200.
 */
const RAYS = [-34, -12, 10, 32];

/**
 * Scales the box until it covers its element, keeping the left edge and cropping the rest. An
 * element of 350 by 560 shows x from 0 to 350 at full scale, so the lamp at x 98 stays in view.
 */
const BOX = { viewBox: '0 0 700 560', preserveAspectRatio: 'xMinYMid slice' } as const;

/**
 * A piece of coast with its light, its fairway and its depths: an ornament, not a chart. What moves
 * is a layer of its own, so that moving it costs the boat's battery next to nothing.
 */
export function AuthChartArt() {
  // AuthLayout draws this ornament twice on one page. A fixed id would occur twice in the
  // document, and url(#…) could then find the other copy's gradient.
  const glow = useId();
  return (
    <div className={styles.art} aria-hidden="true">
      <svg {...BOX} aria-hidden="true">
        <radialGradient id={glow} cx="30%" cy="42%" r="70%">
          <stop offset="0" className={styles.glowCentre} />
          <stop offset="1" className={styles.glowEdge} />
        </radialGradient>
        <rect width="700" height="560" fill={`url(#${glow})`} />
        <path
          className={styles.grid}
          d="M70 0v560M210 0v560M350 0v560M490 0v560M630 0v560M0 56h700M0 168h700M0 280h700M0 392h700M0 504h700"
        />
      </svg>
      <div className={styles.drift}>
        <svg {...BOX} aria-hidden="true">
          {CONTOURS.map(({ opacity, path }) => (
            <path key={opacity} className={styles.contour} d={path} opacity={opacity} />
          ))}
          <path
            className={styles.land}
            d="M-40-40h150c14 40-6 66 4 104s-30 60-22 92 20 40 8 72-44 52-30 92 34 54 26 96-36 62-26 104 12 50 2 80H-40Z"
          />
          <path className={styles.land} d="M232 296c10-14 30-12 36 2s-4 34-20 34-26-22-16-36Z" />
          <path className={styles.land} d="M452 60c14-10 34 0 32 14s-24 20-36 12-10-18 4-26Z" />
          <path className={styles.track} d="M650 600C560 470 470 420 400 322S316 180 306 90" />
          {RED_MARKS.map(([x, y]) => (
            <Mark key={x} x={x} y={y} className={styles.red} />
          ))}
          {GREEN_MARKS.map(([x, y]) => (
            <Mark key={x} x={x} y={y} className={styles.green} />
          ))}
          <g transform="translate(98 222)">
            {RAYS.map((angle) => (
              <path key={angle} className={styles.ray} d="M8 0h32" transform={`rotate(${angle})`} />
            ))}
            <circle r="4" className={styles.lamp} />
          </g>
          {SOUNDINGS.map(([depth, x, y]) => (
            <text key={depth} className={styles.sounding} x={x} y={y}>
              {depth}
            </text>
          ))}
        </svg>
        <svg {...BOX} aria-hidden="true" className={styles.flash}>
          <circle cx="98" cy="222" r="30" className={styles.lamp} />
        </svg>
      </div>
      <div className={styles.fade} />
    </div>
  );
}

/**
 * The group is moved to the mark's position, so its shapes are drawn around 0,0 and the stem ends
 * 11 units above. They set no colour of their own and take it from the group's class.
 */
const Mark = ({ x, y, className }: { x: number; y: number; className: string | undefined }) => (
  <g transform={`translate(${x} ${y})`} className={className}>
    <circle r="9" opacity="0.16" />
    <circle r="2.6" />
    <path d="M0 0v-11" strokeWidth="2" />
  </g>
);
