import { useCallback, useMemo, useState } from 'react';
import type { SymbolFamily } from '../../portrayal/style/chart-style.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';

/** Whose symbols the user wants. Choosing the same ones again has the chart try them once more. */
export function useSymbolFamily() {
  const [symbolFamily, setFamily] = usePreference(PREFERENCES.symbolFamily);
  const [symbolFamilyAttempt, setAttempt] = useState(0);
  const chooseSymbolFamily = useCallback(
    (chosen: SymbolFamily) => {
      if (chosen === symbolFamily) setAttempt((attempt) => attempt + 1);
      else setFamily(chosen);
    },
    [symbolFamily, setFamily],
  );
  return useMemo(
    () => ({ symbolFamily, symbolFamilyAttempt, chooseSymbolFamily }),
    [symbolFamily, symbolFamilyAttempt, chooseSymbolFamily],
  );
}
