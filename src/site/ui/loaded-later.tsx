import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react';
import { Button } from './Button.tsx';
import { Alert } from './Message.tsx';
import { whenIdle } from './when-idle.ts';

const WORDS = {
  failed: 'This part of the application could not be loaded. The chart goes on without it.',
  again: 'Try again',
};

const QUIET_RETRY_MS = 10_000;

/** For each part of a panel whose code nobody has fetched ahead: how to do it. */
const panelParts = new Set<() => Promise<unknown>>();

/**
 * A part of a panel whose code comes when it is first shown. When that fails, as it does without a
 * connection, the part says so; the chart around it doesn't notice.
 */
export function loadedLater<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const { usePart, fetchPart } = loadedOnce(load);
  panelParts.add(fetchPart);
  return function LoadedLater(props) {
    const { part, tryAgain } = usePart();
    if (!part) return <div className="mirl-panel-busy" aria-busy="true" />;
    if (part !== 'failed') return <part.Part {...props} />;
    return (
      <>
        <Alert>{WORDS.failed}</Alert>
        <Button look="outline" onClick={tryAgain}>
          {WORDS.again}
        </Button>
      </>
    );
  };
}

/**
 * Fetches the code of panels before they are opened, one after the other, whenever the browser has
 * time to spare. Answers whether it got all of them.
 */
export async function loadPanelsAhead(): Promise<boolean> {
  for (const fetchPart of panelParts) {
    await new Promise<void>((resolve) => whenIdle(resolve));
    // A failure shows when the panel is opened, and can be tried again there.
    await fetchPart().then(
      () => panelParts.delete(fetchPart),
      () => undefined,
    );
  }
  return panelParts.size === 0;
}

/** A part that has no place of its own to say so: it comes as soon as it can be loaded. */
export function loadedQuietly<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const { usePart } = loadedOnce(load);
  return function LoadedQuietly(props) {
    const { part, tryAgain } = usePart();
    useEffect(() => {
      if (part !== 'failed') return;
      const timer = setTimeout(tryAgain, QUIET_RETRY_MS);
      return () => clearTimeout(timer);
    }, [part, tryAgain]);
    return part && part !== 'failed' ? <part.Part {...props} /> : null;
  };
}

function loadedOnce<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let known: { Part: ComponentType<Props> } | null = null;
  const fetchPart = async () => {
    known ??= { Part: await load() };
    return known;
  };
  const usePart = () => {
    const [part, setPart] = useState<typeof known | 'failed'>(known);
    const isWanted = !part;
    useEffect(() => {
      if (!isWanted) return;
      let isShown = true;
      const take = (result: typeof known | 'failed') => {
        if (isShown) setPart(result);
      };
      fetchPart().then(take, () => take('failed'));
      return () => {
        isShown = false;
      };
    }, [isWanted]);
    const [tryAgain] = useState(() => () => setPart(null));
    return { part, tryAgain };
  };
  return { usePart, fetchPart };
}
