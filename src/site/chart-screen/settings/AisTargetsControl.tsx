/*
 * Switches the AIS targets on and off through a stored preference, and says beside the switch what
 * is being heard.
 */
import type { ReactNode } from 'react';
import { AIS_LAYER_WORDS, AIS_NOTES } from '../../ais/ais-words.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SwitchField } from './SwitchField.tsx';

/** `legend` explains the targets' colours while they are shown. */
export function AisTargetsControl({
  isListening,
  vessels,
  legend,
}: {
  isListening: boolean;
  vessels: number;
  legend?: ReactNode;
}) {
  const [isShown, setShown] = usePreference(PREFERENCES.aisTargets);
  const { label, hidden, waiting, none, heard } = AIS_LAYER_WORDS;
  // Not listening outranks the count: 4 vessels without listening still give `waiting`. While
  // listening, 0 gives `none` and 4 gives `heard(4)`.
  const state = isListening ? (vessels === 0 ? none : heard(vessels)) : waiting;
  return (
    <>
      <SwitchField
        sides="hidden"
        words={{ label, on: `${state} ${AIS_NOTES.selfReport}`, off: hidden }}
        isOn={isShown}
        onChange={setShown}
      />
      {isShown && legend}
    </>
  );
}
