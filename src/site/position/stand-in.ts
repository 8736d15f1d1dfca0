import type { Preference } from '../preferences/preference.ts';
import { flag } from '../preferences/text-forms.ts';
import type { SourceInForce } from './sources/source-in-force.ts';
import { COMPUTER_LABEL } from './words/source-change-words.ts';

/** When the computer's own position stands in for instruments that aren't there. */

/** Instruments are found within this time; without it the boat would jump at every start. */
export const INSTRUMENTS_FIRST_MS = 15_000;

/** Since the application was started, an instrument has given the position. */
export const INSTRUMENT_SPOKE: Preference<boolean> = {
  key: 'zavo.position.instrumentSpoke',
  form: flag,
  fallback: false,
  owner: 'tab',
  event: 'zavo:instrument-spoke',
};

/** An instrument that falls silent is missed, and not replaced by something less exact. */
export const computerMaySpeak = (
  { chosen, isOff }: Pick<SourceInForce, 'chosen' | 'isOff'>,
  hasInstrumentSpoken: boolean,
): boolean => isOff || (chosen === null && !hasInstrumentSpoken);

/** The first instrument takes over as one takes over from another. */
export const gaveWay = (inForce: SourceInForce): SourceInForce => {
  const { signal } = inForce;
  if (!signal || signal.switched) return inForce;
  return {
    ...inForce,
    signal: { ...signal, switched: { fromLabel: COMPUTER_LABEL, why: 'better' } },
  };
};
