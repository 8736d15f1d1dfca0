/*
 * Offers the e-ink modes as one segmented choice and prints a report on this screen's own features
 * below it. The choice goes straight to the stored preference, while the report is informational
 * and does not limit which modes can be picked.
 */
import { useState } from 'react';
import { readScreenFeatures, screenReport } from '../../display/screen-features.ts';
import { EINK_MODES } from '../../preferences/eink-mode.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { EINK_WORDS as WORDS } from './settings-words.ts';

const OPTIONS = EINK_MODES.map((value) => ({ value, label: WORDS.modes[value] }));

export function EinkModeControl() {
  const [mode, setMode] = usePreference(PREFERENCES.einkMode);
  // The function itself is passed, so React reads the screen for the first render and keeps that
  // result; a screen that changes later is not read again until this control is mounted anew.
  const [features] = useState(readScreenFeatures);
  return (
    <>
      <SegmentedField
        label={WORDS.label}
        options={OPTIONS}
        value={mode}
        onChange={setMode}
        caption={WORDS.captions[mode]}
      />
      <p className="mirl-drawer-readout-note">{screenReport(features)}</p>
    </>
  );
}
