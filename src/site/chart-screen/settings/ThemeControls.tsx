/*
 * Gives the controls for the chart theme, its automation and red night. They read the shared
 * display state and hand changes back to it, so that a pick can pause the automation and red night
 * can hold the theme. Preferences are read directly where the stored mode decides a caption, but a
 * new theme or mode goes through autoTheme.
 */
import { CHART_THEMES, THEME_AUTOMATION_MODES } from '../../daylight/chart-theme.ts';
import { useDisplay } from '../../display/display-context.ts';
import {
  CHART_THEME_LABELS,
  EXIT_FULL_SCREEN_HINTS,
  sunStatus,
} from '../../display/display-words.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { PreferenceSwitch, SwitchField } from './SwitchField.tsx';
import { AUTO_THEME_WORDS, RED_NIGHT_WORDS, THEME_WORDS } from './settings-words.ts';

const THEME_OPTIONS = CHART_THEMES.map((value) => ({ value, label: CHART_THEME_LABELS[value] }));
/**
 * The labels are looked up by mode, so a new mode needs a label and a caption in AUTO_THEME_WORDS.
 */
const MODE_OPTIONS = THEME_AUTOMATION_MODES.map((value) => ({
  value,
  label: AUTO_THEME_WORDS.modes[value],
}));

export function ThemePicker() {
  const { theme, look, isThemePaused, autoTheme } = useDisplay();
  const [mode] = usePreference(PREFERENCES.themeAutomation);
  // While red night holds the palette, the picker shows night and blocks day and dusk. The user's
  // theme is only covered: if it was dusk, dusk is shown again once the hold ends.
  const isHeld = look.palette === 'rednight';
  const following = isThemePaused ? THEME_WORDS.paused : THEME_WORDS.following;
  // On e-ink in auto mode both sentences appear, joined by a space; in another mode off e-ink both
  // entries are false and the caption is empty. A hold by red night replaces them all.
  const notes = [look.eink && THEME_WORDS.eink, mode === 'auto' && following];
  return (
    <SegmentedField
      label={THEME_WORDS.label}
      options={THEME_OPTIONS}
      value={isHeld ? 'night' : theme}
      unavailableValues={isHeld ? ['day', 'dusk'] : []}
      onChange={(picked) => autoTheme.pick(picked)}
      caption={isHeld ? THEME_WORDS.heldByRedNight : notes.filter(Boolean).join(' ')}
    />
  );
}

export function AutoThemeControl() {
  const { sun, autoTheme } = useDisplay();
  const [mode] = usePreference(PREFERENCES.themeAutomation);
  // False when the automation is off, so no line about the sun is shown; in the prompting mode it
  // still appears.
  const status = mode !== 'off' && sunStatus(sun);
  return (
    <div>
      <SegmentedField
        label={AUTO_THEME_WORDS.label}
        options={MODE_OPTIONS}
        value={mode}
        onChange={(chosen) => autoTheme.setMode(chosen)}
        caption={AUTO_THEME_WORDS.captions[mode]}
      />
      {status && <p className="mirl-drawer-readout">{status}</p>}
    </div>
  );
}

export function RedNightControl() {
  const { isRedNight, setRedNight, look } = useDisplay();
  // Explains the absence instead of showing a switch that could do nothing useful on such a
  // screen.
  if (look.eink) return <p className="mirl-drawer-readout-note">{RED_NIGHT_WORDS.notOnEink}</p>;
  return <SwitchField words={RED_NIGHT_WORDS} isOn={isRedNight} onChange={setRedNight} />;
}

/** Only for windows that can fill the screen. */
export function RedNightFullScreenControl() {
  const { fullScreen } = useDisplay();
  // Where the window cannot fill the screen, both the switch and its note go, and the stored
  // preference is left as it is.
  if (!fullScreen.isAvailable) return null;
  // The way out of full screen differs by platform, so the hint is looked up and set into the
  // note.
  const hint = EXIT_FULL_SCREEN_HINTS[fullScreen.platform];
  return (
    <>
      <PreferenceSwitch
        hasLabel
        preference={PREFERENCES.redNightFullScreen}
        words={RED_NIGHT_WORDS.fullScreen}
      />
      <p className="mirl-drawer-readout-note">{RED_NIGHT_WORDS.fullScreenNote(hint)}</p>
    </>
  );
}
