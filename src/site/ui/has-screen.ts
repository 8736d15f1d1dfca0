import { createContext, useContext } from 'react';

/** Tells everything below which addresses lead to a screen. */
export const HasScreenContext = createContext<(to: string) => boolean>(() => true);

/** Asked before a link is drawn, so that none leads nowhere. */
export const useHasScreen = (): ((to: string) => boolean) => useContext(HasScreenContext);
