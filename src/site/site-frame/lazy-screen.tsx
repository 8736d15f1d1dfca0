import { type ComponentType, lazy, useState } from 'react';

/** Loads the code of a screen; runs when the screen is first needed. */
export type LoadScreen = () => Promise<{ default: ComponentType }>;

/**
 * A screen whose code comes when it is needed. With code that is there already it is drawn at once;
 * a plain lazy component would show its placeholder first, and keep it for a third of a second.
 */
export function lazyScreen(load: LoadScreen): { preload: LoadScreen; Screen: ComponentType } {
  let Loaded: ComponentType | null = null;
  const preload = async () => {
    const module = await load();
    Loaded = module.default;
    return module;
  };
  const Lazy = lazy(preload);
  const Screen = () => {
    const [Chosen] = useState(() => Loaded ?? Lazy);
    return <Chosen />;
  };
  return { preload, Screen };
}
