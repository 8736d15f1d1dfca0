/*
 * Draws the switch for the AIS targets preference, with a line on what is being heard and the
 * legend while it is on.
 */
import type { ReactNode } from 'react';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SwitchField } from './SwitchField.tsx';
import { AIS_WORDS } from './settings-words.ts';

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
  const { label, hidden, waiting, none, heard, source } = AIS_WORDS;
  // Not listening outweighs the count: 3 vessels give `waiting` then, but `heard(3)` while
  // listening, and 0 gives `none`.
  const state = isListening ? (vessels === 0 ? none : heard(vessels)) : waiting;
  return (
    <>
      <SwitchField
        sides="hidden"
        words={{ label, on: `${state} ${source}`, off: hidden }}
        isOn={isShown}
        onChange={setShown}
      />
      {isShown && legend}
    </>
  );
}
