/*
 * Turns the night watch on or off and, while it is on, shows its present state with a button to
 * pause or resume it and the further changes it can make at night. The outer control depends on
 * the stored preference alone; the inner part joins the shared display state, such as the pause
 * and the band of light, with two preferences of its own.
 */
import { useId } from 'react';
import { useDisplay } from '../../display/display-context.ts';
import { NIGHT_WATCH_STATUS } from '../../display/display-words.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { PreferenceSwitch } from './SwitchField.tsx';
import { NIGHT_WATCH_WORDS as WORDS } from './settings-words.ts';

export function NightWatchControl() {
  const [isOn] = usePreference(PREFERENCES.nightWatch);
  return (
    <>
      <PreferenceSwitch preference={PREFERENCES.nightWatch} words={WORDS.watch} />
      {isOn && <Watch />}
      <p className="mirl-drawer-readout-note">{WORDS.note}</p>
    </>
  );
}

function Watch() {
  const { nightWatch, sun, look, fullScreen } = useDisplay();
  // Read here as well as in the switch below, because the sentence about full screen is added only
  // when this is on and the window can fill the screen.
  const [followsRedNight] = usePreference(PREFERENCES.nightWatchRedNight);
  // Ties the group to its visible heading, so assistive technology announces the two switches
  // under that name.
  const heading = useId();
  // A pause outranks the band. Paused in the day band, the status says paused and the button
  // resumes; unpaused at night, the status is that of night and the button pauses; unpaused by day
  // there is no button.
  const { isPaused } = nightWatch;
  // Without a band, the status falls back to the unknown entry.
  const { band } = sun.sky;
  return (
    <>
      <p className="mirl-drawer-readout">
        {NIGHT_WATCH_STATUS[isPaused ? 'paused' : (band ?? 'unknown')]}
      </p>
      {(isPaused || band === 'dusk' || band === 'night') && (
        <button
          type="button"
          className="mirl-drawer-link mirl-focus"
          aria-label={isPaused ? WORDS.resumeSpoken : WORDS.pauseSpoken}
          onClick={isPaused ? nightWatch.resume : nightWatch.pause}
        >
          {isPaused ? WORDS.resume : WORDS.pause}
        </button>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring looks of its own */}
      <div role="group" aria-labelledby={heading} className="mirl-drawer-group">
        <p id={heading} className="mirl-drawer-eyebrow">
          {WORDS.also}
        </p>
        {!look.eink && (
          <PreferenceSwitch
            hasLabel
            preference={PREFERENCES.nightWatchRedNight}
            words={WORDS.redNight}
            note={followsRedNight && fullScreen.isAvailable ? WORDS.fullScreen : undefined}
          />
        )}
        <PreferenceSwitch
          hasLabel
          preference={PREFERENCES.nightWatchThinDetail}
          words={WORDS.labels}
        />
      </div>
    </>
  );
}
