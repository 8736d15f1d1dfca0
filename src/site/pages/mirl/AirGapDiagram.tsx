/*
 * Draws a bridge deck on two piers over water and sets two upright measures side by side. The
 * component picks one set of horizontal positions for the narrow or the wide layout, and the path
 * helpers turn those numbers into SVG path strings. The main heights are the same in both layouts:
 * deck underside at 46, datum line at 168, tide line at 196.
 */
import { Drawing, Label, LINES, useNarrowDrawing } from '../common/Drawing.tsx';

/**
 * Each arc is 26 wide and relative, so the next starts where the last ended. Sixteen arcs span
 * 416, just the 112 to 528 of the wide layout; eight span 208 and stop at 250, 8 short of the
 * narrow datum line.
 */
const waves = (from: number, count: number) =>
  `M${from} 196${Array.from({ length: count }, (_, at) => `q13 ${at % 2 === 0 ? -7 : 7} 26 0`).join('')}`;

/** An upright measure with an open arrowhead at each end. */
const measure = (x: number, top: number, bottom: number) =>
  `M${x} ${top}V${bottom}M${x - 5} ${top + 6}L${x} ${top}l5 6M${x - 5} ${bottom - 6}L${x} ${bottom}l5-6`;

/** Why an air gap is no promise: two levels, and an estimate with its uncertainty. */
export function AirGapDiagram() {
  const isNarrow = useNarrowDrawing();
  const [left, right] = isNarrow ? [8, 292] : [40, 600];
  // Ends of the datum line. The piers are placed outward from these, leaving 6 units between line
  // and pier when narrow and 12 when wide.
  const [from, to] = isNarrow ? [42, 258] : [112, 528];
  // Horizontal places of the two measures. SVG heights grow downward, so the tide at 196 lies
  // below the datum at 168, and the air gap is drawn longer (52 to 190) than the charted clearance
  // (52 to 164).
  const [charted, gap] = isNarrow ? [56, 232] : [180, 430];
  return (
    <Drawing
      id="airgap-figure-title"
      isNarrow={isNarrow}
      title="The charted clearance is measured from an assumed Mean High Water datum up to the deck of the bridge; the predicted tide stands against that datum, and the estimate of the air gap carries a band of uncertainty. No vessel is drawn, because the figure is an observation, not a clearance to pass."
    >
      <g fill="var(--mirl-muted)" fillOpacity={0.28}>
        <rect x={left} y={24} width={right - left} height={22} rx={2} />
        <rect x={from - (isNarrow ? 26 : 48)} y={46} width={isNarrow ? 20 : 36} height={182} />
        <rect x={to + (isNarrow ? 6 : 12)} y={46} width={isNarrow ? 20 : 36} height={182} />
      </g>
      <path
        d={`M${from} 168H${to}`}
        strokeWidth={1.5}
        strokeDasharray="6 5"
        className={LINES.plain}
      />
      <path d={waves(from, isNarrow ? 8 : 16)} strokeWidth={2} className={LINES.accent} />
      <path d={measure(charted, 52, 164)} strokeWidth={1.5} className={LINES.plain} />
      <Label x={charted + 14} y={isNarrow ? 70 : 100} look="quiet">
        CHARTED CLEARANCE
      </Label>
      <Label x={charted + 14} y={isNarrow ? 86 : 116} look="quiet">
        {isNarrow ? 'FROM ASSUMED MHW' : 'FROM MHW, THE ASSUMED DATUM'}
      </Label>
      <rect
        x={gap - 30}
        y={184}
        width={isNarrow ? 54 : 60}
        height={17}
        fill="var(--mirl-warning)"
        fillOpacity={0.18}
      />
      <path d={measure(gap, 52, 190)} strokeWidth={1.5} className={LINES.warning} />
      {(isNarrow ? ['AIR GAP — ESTIMATE'] : ['AIR GAP —', 'ESTIMATE']).map((line, at) => (
        <Label
          key={line}
          x={isNarrow ? gap - 12 : 446}
          y={isNarrow ? 120 : 110 + 16 * at}
          at={isNarrow ? 'end' : 'start'}
          look="warning"
        >
          {line}
        </Label>
      ))}
      <Label
        x={isNarrow ? gap - 12 : 470}
        y={isNarrow ? 136 : 181}
        at={isNarrow ? 'end' : 'start'}
        look="warning"
      >
        ± BAND
      </Label>
      <Label
        x={isNarrow ? 66 : 416}
        y={isNarrow ? 182 : 161}
        at={isNarrow ? 'start' : 'end'}
        look="quiet"
      >
        MHW — ASSUMED
      </Label>
      <Label x={to} y={218} at="end" look="accent">
        PREDICTED TIDE
      </Label>
    </Drawing>
  );
}
