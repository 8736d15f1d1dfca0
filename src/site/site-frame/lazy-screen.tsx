import { type ComponentType, lazy, useEffect, useState } from 'react';
import { onLineMaybeBack } from '../device/line-back.ts';
import { Button } from '../ui/Button.tsx';
import { reportPageFailed } from './AppErrorBoundary.tsx';
import styles from './frame.module.css';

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
  /** Says that the code hasn't come, as without a connection, until it does. */
  const Awaited = () => {
    const [Arrived, setArrived] = useState(() => Loaded);
    useEffect(() => {
      if (Arrived) return;
      const look = () => preload().then(() => setArrived(() => Loaded), stillMissing);
      return onLineMaybeBack(look);
    }, [Arrived]);
    return Arrived ? <Arrived /> : <MissingPage />;
  };
  const Lazy = lazy(() => preload().catch(() => ({ default: Awaited })));
  const Screen = () => {
    const [Chosen] = useState(() => Loaded ?? Lazy);
    return <Chosen />;
  };
  return { preload, Screen };
}

const stillMissing = () => undefined;

function MissingPage() {
  // Its pages are on the disk: there it is no matter of a connection.
  useEffect(reportPageFailed, []);
  return (
    <div className={styles.failed} role="alert">
      <h1>This page could not be loaded</h1>
      <p>
        It opens by itself once there is a connection. If there is one, the site may have been
        updated: reload the page.
      </p>
      <Button onClick={() => location.reload()}>Reload page</Button>
    </div>
  );
}
