import { Drawing, Label, LINES } from '../common/Drawing.tsx';

const TIDE_WAVES = `M112 196${Array.from(
  { length: 16 },
  (_, at) => `q13 ${at % 2 === 0 ? -7 : 7} 26 0`,
).join('')}`;

/** An upright measure with an open arrowhead at each end. */
const measure = (x: number, top: number, bottom: number) =>
  `M${x} ${top}V${bottom}M${x - 5} ${top + 6}L${x} ${top}l5 6M${x - 5} ${bottom - 6}L${x} ${bottom}l5-6`;

/** Why an air gap is no promise: two levels, and an estimate with its uncertainty. */
export const AirGapDiagram = () => (
  <Drawing
    id="airgap-figure-title"
    title="The charted clearance is measured from an assumed Mean High Water datum up to the deck of the bridge; the predicted tide stands against that datum, and the estimate of the air gap carries a band of uncertainty. No vessel is drawn, because the figure is an observation, not a clearance to pass."
  >
    <g fill="var(--mirl-muted)" fillOpacity={0.28}>
      <rect x={40} y={24} width={560} height={22} rx={2} />
      <rect x={64} y={46} width={36} height={182} />
      <rect x={540} y={46} width={36} height={182} />
    </g>
    <path d="M112 168H528" strokeWidth={1.5} strokeDasharray="6 5" className={LINES.plain} />
    <path d={TIDE_WAVES} strokeWidth={2} className={LINES.accent} />
    <path d={measure(180, 52, 164)} strokeWidth={1.5} className={LINES.plain} />
    <Label x={196} y={100} size={11} look="quiet">
      CHARTED CLEARANCE
    </Label>
    <Label x={196} y={116} size={10} look="quiet">
      FROM MHW, THE ASSUMED DATUM
    </Label>
    <rect x={400} y={184} width={60} height={17} fill="var(--mirl-warning)" fillOpacity={0.18} />
    <path d={measure(430, 52, 190)} strokeWidth={1.5} className={LINES.warning} />
    <Label x={446} y={110} size={11} look="warning">
      AIR GAP — ESTIMATE
    </Label>
    <Label x={470} y={181} size={10} look="warning">
      ± BAND
    </Label>
    <Label x={528} y={161} at="end" size={10} look="quiet">
      MHW — ASSUMED
    </Label>
    <Label x={528} y={215} at="end" size={10} look="accent">
      PREDICTED TIDE
    </Label>
  </Drawing>
);
