import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { ChromeButton } from '../chart-frame/controls/ChromeButton.tsx';
import { ChromeTooltip } from '../chart-frame/controls/ChromeTooltip.tsx';
import { CHROME_CONTROL_NAMES } from '../chart-frame/controls/control-names.ts';
import { placeUnder } from '../map/overlays/map-point.ts';
import { useMeasure } from './measure-context.tsx';
import { handyLengthPx } from './measurement.ts';

/** Lays a ruler across the middle of the chart, or takes it off. */
export function MeasureButton() {
  const { map } = useChartScreen();
  const { state, placeSpan, clear } = useMeasure();
  const isOn = state.kind !== 'off';
  const { measure, measureOn, measureNoChart } = CHROME_CONTROL_NAMES;
  const { name, description } = isOn ? measureOn : map ? measure : measureNoChart;
  const press = () => {
    if (isOn) return clear();
    if (!map) return;
    const { clientWidth: width, clientHeight: height } = map.getContainer();
    const length = handyLengthPx(width, height);
    if (length === null) return;
    const [x, y] = [width / 2, height / 2];
    const [from, to] = [x - length, x + length].map((end) => placeUnder(map, { x: end, y }));
    if (from && to) placeSpan(from, to);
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
