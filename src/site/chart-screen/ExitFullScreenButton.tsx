import { ChromeButton } from '../chart-frame/controls/ChromeButton.tsx';
import { ChromeTooltip } from '../chart-frame/controls/ChromeTooltip.tsx';
import { CHROME_CONTROL_NAMES } from '../chart-frame/controls/control-names.ts';
import './ExitFullScreenButton.css';
import { useDisplay } from '../display/display-context.ts';
import { EXIT_FULL_SCREEN_HINTS } from '../display/display-words.ts';

/** The way out of a window that fills the screen. */
export function ExitFullScreenButton() {
  const { isFull, exit, platform } = useDisplay().fullScreen;
  if (!isFull) return null;
  const { name, description } = CHROME_CONTROL_NAMES.exitFullScreen;
  return (
    <ChromeTooltip
      description={`${description} ${EXIT_FULL_SCREEN_HINTS[platform]}`}
      side="leading"
      anchor="top"
      nightWatch="exitFullScreen"
    >
      {(tipId) => (
        <ChromeButton
          label={name}
          describedBy={tipId}
          className="mirl-exit-full-screen"
          data-testid="chart.exitFullScreen"
          onClick={exit}
        >
          {name.toUpperCase()}
        </ChromeButton>
      )}
    </ChromeTooltip>
  );
}
