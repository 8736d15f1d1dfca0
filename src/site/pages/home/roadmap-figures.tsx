import { Caption, Drawing, Label, LINES, useNarrowDrawing } from '../common/Drawing.tsx';

const BASE_LINE = 168;
const SHARED_LINE = 196;

interface Outline {
  name: string;
  x: number;
  width: number;
  height: number;
  radius: number;
  stands?: true;
}

const DEVICES: readonly Outline[] = [
  { name: 'IPHONE', x: 92, width: 34, height: 62, radius: 6 },
  { name: 'IPAD', x: 216, width: 62, height: 48, radius: 5 },
  { name: 'WEB', x: 356, width: 86, height: 56, radius: 4, stands: true },
  { name: 'MAC', x: 520, width: 104, height: 62, radius: 4, stands: true },
];

export function EcosystemFigure() {
  const isNarrow = useNarrowDrawing();
  const middle = isNarrow ? 150 : 320;
  return (
    <Drawing
      isNarrow={isNarrow}
      height={isNarrow ? 270 : 250}
      id="ecosystem-figure-title"
      title="One account stands above the outlines of four devices, which are joined by one line of routes, waypoints and crew, each behind a switch of its own. The link to the account is drawn broken, and all four go on working. No screen shows a chart, a position or a vessel."
    >
      <rect x={middle - 58} y={16} width={116} height={30} rx={15} className={LINES.accent} />
      <Label x={middle} y={35} at="middle">
        ONE ACCOUNT
      </Label>
      <path
        d={`M${middle} 46V62M${middle} 92V108M${middle - 7} 67l14-6M${middle - 7} 93l14-6`}
        className={LINES.plain}
      />
      <Label x={isNarrow ? middle : 338} y={81} at={isNarrow ? 'middle' : 'start'} look="quiet">
        NO SIGNAL — ALL FOUR KEEP DRAWING
      </Label>
      {DEVICES.map((device) => (
        <EcosystemDevice
          key={device.name}
          {...device}
          {...(isNarrow && { x: device.x * 0.52 - 10, width: device.width * 0.6 })}
        />
      ))}
      <path
        d={isNarrow ? `M38 ${SHARED_LINE}H260` : `M92 ${SHARED_LINE}H520`}
        className={LINES.accent}
      />
      <Caption
        isNarrow={isNarrow}
        y={240}
        lines={['ROUTES · WAYPOINTS · CREW', '— ON EVERY ONE']}
      />
    </Drawing>
  );
}

function EcosystemDevice({ name, x, width, height, radius, stands }: Outline) {
  const bottom = BASE_LINE - (stands ? 10 : 0);
  return (
    <>
      <rect
        x={x - width / 2}
        y={bottom - height}
        width={width}
        height={height}
        rx={radius}
        className={LINES.plain}
      />
      {stands && (
        <path
          d={`M${x} ${bottom}V${BASE_LINE - 4}M${x - 16} ${BASE_LINE - 4}h32`}
          className={LINES.plain}
        />
      )}
      <path d={`M${x} ${BASE_LINE}V${SHARED_LINE}`} className={LINES.accent} />
      <circle cx={x} cy={SHARED_LINE} r={3} className={LINES.dot} />
      <Label x={x} y={SHARED_LINE + 20} at="middle">
        {name}
      </Label>
    </>
  );
}

const tideAt = (x: number) => 118 - 26 * Math.sin(((x - 40) / 150) * Math.PI);

const points = (from: number, to: number, step: number) =>
  Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, i) => from + i * step);

type Corners = readonly (readonly [number, number])[];

const path = (corners: Corners) =>
  `M${corners.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L')}`;

/** The same heights over half the way. */
const NARROW = 0.48;
const squeezed = (x: number) => (x - 40) * NARROW + 15;

const tide = (from: number, to: number, placeOf: (x: number) => number) =>
  path([...points(from, to, 6), to].map((x) => [placeOf(x), tideAt(x)] as const));

/** The forecast is less sure the further ahead it looks. */
function forecastBand(placeOf: (x: number) => number): string {
  const spread = (x: number) => ((x - 300) / 300) * 26;
  const ahead = points(300, 600, 6);
  const above = ahead.map((x) => [placeOf(x), tideAt(x) - spread(x)] as const);
  const below = ahead.map((x) => [placeOf(x), tideAt(x) + spread(x)] as const).reverse();
  return `${path([...above, ...below])}Z`;
}

export function WeatherFigure() {
  const isNarrow = useNarrowDrawing();
  const placeOf = isNarrow ? squeezed : (x: number) => x;
  return (
    <Drawing
      isNarrow={isNarrow}
      height={isNarrow ? 278 : 250}
      id="weather-figure-title"
      title="What was measured stands to the left of a point marked NOW; what is predicted lies to its right, inside a band that widens with time. An empty dashed panel stands for gridded weather of several models, and is empty because that is not built. There are no figures, no place names and no judgement of the conditions."
    >
      <Label x={placeOf(40)} y={30}>
        MEASURED
      </Label>
      <Label x={placeOf(600)} y={30} at="end" look="quiet">
        PREDICTED
      </Label>
      <path d={forecastBand(placeOf)} className={LINES.tint} />
      <path d={tide(40, 300, placeOf)} className={LINES.accent} strokeWidth={2} />
      <path
        d={tide(300, 600, placeOf)}
        className={LINES.accent}
        strokeWidth={2}
        strokeDasharray="6 5"
      />
      {[96, 168, 246].map((x) => (
        <g key={x}>
          <circle cx={placeOf(x)} cy={tideAt(x)} r={8} className={LINES.plain} />
          <circle cx={placeOf(x)} cy={tideAt(x)} r={3.4} className={LINES.dot} />
        </g>
      ))}
      <path d={`M${placeOf(40)} 164H${placeOf(600)}`} className={LINES.faint} />
      <path d={`M${placeOf(300)} 40V164`} className={LINES.plain} strokeDasharray="3 4" />
      <Label x={placeOf(300) + 6} y={48}>
        NOW
      </Label>
      <Label x={placeOf(40)} y={182} look="quiet">
        BUOY OBSERVATIONS
      </Label>
      <Label
        x={isNarrow ? 150 : 600}
        y={isNarrow ? 199 : 182}
        at={isNarrow ? 'middle' : 'end'}
        look="quiet"
      >
        THE FURTHER AHEAD, THE WIDER IT GETS
      </Label>
      <rect
        x={placeOf(40)}
        y={isNarrow ? 214 : 198}
        width={placeOf(600) - placeOf(40)}
        height={isNarrow ? 50 : 36}
        rx={4}
        strokeDasharray="6 5"
        className={LINES.faint}
      />
      <Caption
        isNarrow={isNarrow}
        y={isNarrow ? 234 : 220}
        lines={['GRIDDED, MULTI-MODEL WEATHER', '— NOT BUILT']}
      />
    </Drawing>
  );
}

const WAYPOINTS = [
  [72, 176],
  [216, 108],
  [382, 138],
  [548, 74],
] as const;
const corridorAround = (line: Corners) =>
  `${path([
    ...line.map(([x, y]) => [x, y - 21] as const),
    ...line.map(([x, y]) => [x, y + 21] as const).reverse(),
  ])}Z`;
const CLIP = 'route-figure-corridor-clip';

export function RouteFigure() {
  const isNarrow = useNarrowDrawing();
  const line = isNarrow ? WAYPOINTS.map(([x, y]) => [squeezed(x), y] as const) : WAYPOINTS;
  const corridor = corridorAround(line);
  return (
    <Drawing
      isNarrow={isNarrow}
      height={isNarrow ? 264 : 250}
      id="route-figure-title"
      title="Four waypoints are joined by three straight legs over a hatched corridor in which nothing is drawn: the app does not assess the water under a leg, and says so on every one. There is no vessel, no hazard, no depth and no distance."
    >
      <clipPath id={CLIP}>
        <path d={corridor} />
      </clipPath>
      <path d={corridor} className={LINES.tint} />
      <path
        d={points(-120, 640, 18)
          .map((x) => `M${x} 220l120-200`)
          .join('')}
        clipPath={`url(#${CLIP})`}
        className={LINES.faint}
      />
      <path d={corridor} strokeDasharray="5 5" className={LINES.plain} />
      <path d={path(line)} strokeWidth={2} className={LINES.accent} />
      {line.map(([x, y]) => (
        <g key={x}>
          <circle cx={x} cy={y} r={9.5} className={LINES.accent} />
          <circle cx={x} cy={y} r={5} className={LINES.dot} />
        </g>
      ))}
      <Label x={isNarrow ? 15 : 40} y={30}>
        A LINE YOU DREW
      </Label>
      <path d={isNarrow ? 'M150 196V214' : 'M300 196V214'} className={LINES.plain} />
      <Caption
        isNarrow={isNarrow}
        y={234}
        lines={['THE WATER UNDER IT — NOT LOOKED AT,', 'NOT CHECKED, NOT CLEARED']}
      />
    </Drawing>
  );
}
