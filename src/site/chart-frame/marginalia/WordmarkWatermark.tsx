import { useId } from 'react';

const CANVAS = { width: 216, height: 118.8 };
const HEIGHT_PX = 50;
const LETTERS = 'M10 38h50L10 82h50M70 92l29-66 29 66M122 28l28 64 28-64';

/** The wordmark on the chart's margin; the theme tints it, so that it is dark by night. */
export function WordmarkWatermark() {
  const id = useId();
  const [shadow, tint] = [`zavo-watermark-shadow-${id}`, `zavo-watermark-tint-${id}`];
  const letters = (colour: string, width: number) => (
    <g stroke={colour} strokeWidth={width} fill="none">
      <path d={LETTERS} />
      <ellipse cx="191" cy="60" rx="19" ry="25" />
    </g>
  );
  return (
    <svg
      aria-hidden="true"
      focusable="false"
      className="mirl-watermark"
      viewBox={`0 0 ${CANVAS.width} ${CANVAS.height}`}
      height={HEIGHT_PX}
      width={(HEIGHT_PX * CANVAS.width) / CANVAS.height}
    >
      <defs>
        <filter
          id={shadow}
          filterUnits="userSpaceOnUse"
          x="4.78"
          y="-3.47"
          width="210"
          height="128"
        >
          <feOffset in="SourceAlpha" dx="1.08" dy="1.08" />
          <feGaussianBlur stdDeviation="7.2" result="blurred" />
          <feFlood floodColor="#000" floodOpacity="0.75" />
          <feComposite in2="blurred" operator="in" />
          <feMerge>
            <feMergeNode />
            <feMergeNode in="SourceGraphic" />
          </feMerge>
        </filter>
        <filter id={tint}>
          <feFlood floodColor="var(--mirl-watermark-tint, #fff)" />
          <feComposite in2="SourceGraphic" operator="arithmetic" k1="1" k2="0" k3="0" k4="0" />
        </filter>
      </defs>
      <g filter={`url(#${shadow})`}>
        <g filter={`url(#${tint})`}>
          {letters('#f1ead7', 17)}
          {letters('#141c28', 12)}
        </g>
      </g>
    </svg>
  );
}
