import { createContext, type Provider, useContext } from 'react';

/** A context for those who can't do without what it holds; the complaint says who provides it. */
export function neededContext<Value extends object>(
  complaint: string,
): [provider: Provider<Value | null>, use: () => Value] {
  const context = createContext<Value | null>(null);
  return [
    context.Provider,
    function useNeeded() {
      const value = useContext(context);
      if (!value) throw new Error(complaint);
      return value;
    },
  ];
}
