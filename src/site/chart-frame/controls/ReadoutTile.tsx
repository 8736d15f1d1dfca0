import { SfIcon, type SfName } from '../../ui/icons/SfIcon.tsx';
import { useShrinkToFit } from '../../ui/use-shrink-to-fit.ts';
import './chrome-controls.css';

/** One figure from the instruments. */
export function ReadoutTile({
  label,
  value,
  unit,
  tint,
  degraded = false,
  icon,
  assistiveLabel,
  testId,
}: {
  label: string;
  value: string;
  unit?: string;
  /** The name of a theme colour, such as `--mirl-foreground`. */
  tint: string;
  degraded?: boolean;
  icon?: SfName;
  assistiveLabel: string;
  testId: string;
}) {
  const { ref, style } = useShrinkToFit<HTMLSpanElement>(0.7, [value]);
  const cue = degraded ? 'exclamationmark.triangle.fill' : icon;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a readout is no form field
    <div
      role="group"
      className="mirl-instrument mirl-readout"
      aria-label={assistiveLabel}
      data-testid={testId}
      data-degraded={degraded || undefined}
      style={{ color: `var(${degraded ? '--mirl-warning' : tint})` }}
    >
      <span aria-hidden="true" className="mirl-readout-label">
        {label}
        {cue && <SfIcon name={cue} size={11} weight="semibold" />}
      </span>
      <span aria-hidden="true" className="mirl-readout-value">
        <span ref={ref} style={style}>
          {value}
        </span>
        {unit && <span className="mirl-readout-unit">{unit}</span>}
      </span>
    </div>
  );
}
