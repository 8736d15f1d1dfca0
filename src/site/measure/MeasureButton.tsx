/*
 * Switches the measurement on and off with one button. The shared measure state decides what a
 * press does: anything but 'off' is cleared, even a measurement that still lacks its second point,
 * and otherwise the two ends from spanAcross become a placed span.
 */
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { ChromeButton } from '../chart-frame/controls/ChromeButton.tsx';
import { ChromeTooltip } from '../chart-frame/controls/ChromeTooltip.tsx';
import { CHROME_CONTROL_NAMES } from '../chart-frame/controls/control-names.ts';
import { useMeasure } from './measure-context.tsx';
import { spanAcross } from './span-across.ts';

/** Lays a ruler across the middle of the chart, or takes it off. */
export function MeasureButton() {
  const { map } = useChartScreen();
  const { state, placeSpan, clear } = useMeasure();
  const isOn = state.kind !== 'off';
  const { measure, measureOn, measureNoChart } = CHROME_CONTROL_NAMES;
  // A measurement that is on wins over a missing map, so it can still be taken off without a
  // chart.
  const { name, description } = isOn ? measureOn : map ? measure : measureNoChart;
  const press = () => {
    if (isOn) return clear();
    // A press can come without a map, since aria-disabled by itself does not block clicks; nothing
    // is placed then.
    const ends = map && spanAcross(map);
    if (ends) placeSpan(...ends);
  };
  return (
    <ChromeTooltip
      description={description}
      side="leading"
      anchor="bottom"
      nightWatch="measureButton"
    >
      {(tipId) => (
        <ChromeButton
          glyph="zavo-dividers"
          label={name}
          describedBy={tipId}
          aria-pressed={isOn}
          aria-disabled={!isOn && !map}
          data-testid="chart.measureButton"
          onClick={press}
        />
      )}
    </ChromeTooltip>
  );
}
