import { Drawing, Label, LINES } from '../common/Drawing.tsx';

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

export const EcosystemFigure = () => (
  <Drawing
    id="ecosystem-figure-title"
    title="One account stands above the outlines of four devices, which are joined by one line of routes, waypoints and crew, each behind a switch of its own. The link to the account is drawn broken, and all four go on working. No screen shows a chart, a position or a vessel."
  >
    <rect x={262} y={16} width={116} height={30} rx={15} className={LINES.accent} />
    <Label x={320} y={35} at="middle">
      ONE ACCOUNT
    </Label>
    <path d="M320 46V62M320 92V108M313 67l14-6M313 93l14-6" className={LINES.plain} />
    <Label x={338} y={81} look="quiet">
      NO SIGNAL — ALL FOUR KEEP DRAWING
    </Label>
    {DEVICES.map((device) => (
      <EcosystemDevice key={device.name} {...device} />
    ))}
    <path d={`M92 ${SHARED_LINE}H520`} className={LINES.accent} />
    <Label x={320} y={240} at="middle" look="quiet">
      ROUTES · WAYPOINTS · CREW — ON EVERY ONE
    </Label>
  </Drawing>
);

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

const path = (corners: readonly (readonly [number, number])[]) =>
  `M${corners.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L')}`;

const tide = (from: number, to: number) =>
  path([...points(from, to, 6), to].map((x) => [x, tideAt(x)] as const));

/** The forecast is less sure the further ahead it looks. */
function forecastBand(): string {
  const spread = (x: number) => ((x - 300) / 300) * 26;
  const ahead = points(300, 600, 6);
  const above = ahead.map((x) => [x, tideAt(x) - spread(x)] as const);
  const below = ahead.map((x) => [x, tideAt(x) + spread(x)] as const).reverse();
  return `${path([...above, ...below])}Z`;
}

export const WeatherFigure = () => (
  <Drawing
    id="weather-figure-title"
    title="What was measured stands to the left of a point marked NOW; what is predicted lies to its right, inside a band that widens with time. An empty dashed panel stands for gridded weather of several models, and is empty because that is not built. There are no figures, no place names and no judgement of the conditions."
  >
    <Label x={40} y={30}>
      MEASURED
    </Label>
    <Label x={600} y={30} at="end" look="quiet">
      PREDICTED
    </Label>
    <path d={forecastBand()} className={LINES.tint} />
    <path d={tide(40, 300)} className={LINES.accent} strokeWidth={2} />
    <path d={tide(300, 600)} className={LINES.accent} strokeWidth={2} strokeDasharray="6 5" />
    {[96, 168, 246].map((x) => (
      <g key={x}>
        <circle cx={x} cy={tideAt(x)} r={8} className={LINES.plain} />
        <circle cx={x} cy={tideAt(x)} r={3.4} className={LINES.dot} />
      </g>
    ))}
    <path d="M40 164H600" className={LINES.faint} />
    <path d="M300 40V164" className={LINES.plain} strokeDasharray="3 4" />
    <Label x={306} y={48}>
      NOW
    </Label>
    <Label x={40} y={182} look="quiet">
      BUOY OBSERVATIONS
    </Label>
    <Label x={600} y={182} at="end" look="quiet">
      THE FURTHER AHEAD, THE WIDER IT GETS
    </Label>
    <rect
      x={40}
      y={198}
      width={560}
      height={36}
      rx={4}
      strokeDasharray="6 5"
      className={LINES.faint}
    />
    <Label x={320} y={220} at="middle" look="quiet">
      GRIDDED, MULTI-MODEL WEATHER — NOT BUILT
    </Label>
  </Drawing>
);

const WAYPOINTS = [
  [72, 176],
  [216, 108],
  [382, 138],
  [548, 74],
] as const;
const CORRIDOR = `${path([
  ...WAYPOINTS.map(([x, y]) => [x, y - 21] as const),
  ...WAYPOINTS.map(([x, y]) => [x, y + 21] as const).reverse(),
])}Z`;
const CLIP = 'route-figure-corridor-clip';

export const RouteFigure = () => (
  <Drawing
    id="route-figure-title"
    title="Four waypoints are joined by three straight legs over a hatched corridor in which nothing is drawn: the app does not assess the water under a leg, and says so on every one. There is no vessel, no hazard, no depth and no distance."
  >
    <clipPath id={CLIP}>
      <path d={CORRIDOR} />
    </clipPath>
    <path d={CORRIDOR} className={LINES.tint} />
    <path
      d={points(-120, 640, 18)
        .map((x) => `M${x} 220l120-200`)
        .join('')}
      clipPath={`url(#${CLIP})`}
      className={LINES.faint}
    />
    <path d={CORRIDOR} strokeDasharray="5 5" className={LINES.plain} />
    <path d={path(WAYPOINTS)} strokeWidth={2} className={LINES.accent} />
    {WAYPOINTS.map(([x, y]) => (
      <g key={x}>
        <circle cx={x} cy={y} r={9.5} className={LINES.accent} />
        <circle cx={x} cy={y} r={5} className={LINES.dot} />
      </g>
    ))}
    <Label x={40} y={30}>
      A LINE YOU DREW
    </Label>
    <path d="M300 196V214" className={LINES.plain} />
    <Label x={320} y={234} at="middle" look="quiet">
      THE WATER UNDER IT — NOT LOOKED AT, NOT CHECKED, NOT CLEARED
    </Label>
  </Drawing>
);
