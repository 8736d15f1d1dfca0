/*
 * Switches the navigation lights reminder on or off and, while it is on, lets the user choose how
 * long ahead it comes. The outer control reads the preference and mounts the reminder part, which
 * follows the shared state from the display context to print a status line.
 */
import { useSyncExternalStore } from 'react';
import { readNavLightsBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { NAV_LIGHTS_LEADS } from '../../daylight/nav-lights.ts';
import { navLightsStatus, NAV_LIGHTS_WORDS as WORDS } from '../../daylight/nav-lights-words.ts';
import { useDisplay } from '../../display/display-context.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { LabelledField, PreferenceSwitch } from './SwitchField.tsx';

/**
 * The segments work with strings, so the numeric leads are written as text here and matched back
 * to numbers in choose.
 */
const LEADS = NAV_LIGHTS_LEADS.map((lead) => ({ value: `${lead}`, label: WORDS.leads[lead] }));

export function NavLightsControl() {
  const [isOn] = usePreference(PREFERENCES.navLights);
  const detail = readNavLightsBridge() ? WORDS.desktopDetail : WORDS.webDetail;
  return (
    <>
      <PreferenceSwitch preference={PREFERENCES.navLights} words={WORDS} />
      {isOn && <Reminder />}
      <p className="mirl-drawer-readout-note">{`${WORDS.detail} ${detail}`}</p>
    </>
  );
}

/**
 * Mounted only while the reminder is on, so turning it off also ends the subscription below.
 */
function Reminder() {
  const { navLights } = useDisplay();
  const [lead, setLead] = usePreference(PREFERENCES.navLightsLead);
  const { schedule, at } = useSyncExternalStore(navLights.state.subscribe, navLights.state.get);
  const choose = (chosen: string) => {
    // Comparing text forms returns the original number from the list: if 30 is a lead, the choice
    // "30" finds 30. Text that matches no lead leaves the preference alone.
    const found = NAV_LIGHTS_LEADS.find((minutes) => `${minutes}` === chosen);
    // The test is against undefined because a lead of 0 would be falsy and yet a valid find.
    if (found !== undefined) setLead(found);
  };
  const status = navLightsStatus(schedule, at);
  return (
    <>
      <LabelledField label={WORDS.leadLabel}>
        <SegmentedField
          label={WORDS.leadLabel}
          options={LEADS}
          value={`${lead}`}
          onChange={choose}
        />
      </LabelledField>
      {status && <p className="mirl-drawer-readout">{status}</p>}
    </>
  );
}
