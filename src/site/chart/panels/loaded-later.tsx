import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react';
import { Button } from '../../ui/Button.tsx';
import { Alert } from '../../ui/Message.tsx';

const WORDS = {
  failed: 'This part of the application could not be loaded. The chart goes on without it.',
  again: 'Try again',
};

const QUIET_RETRY_MS = 10_000;

/**
 * A part of a panel whose code comes when it is first shown. When that fails, as it does without a
 * connection, the part says so; the chart around it doesn't notice.
 */
export function loadedLater<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const usePart = loadedOnce(load);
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

/** The same for what has no place of its own to say so: it comes as soon as it can be loaded. */
export function loadedQuietly<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const usePart = loadedOnce(load);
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
  return function usePart() {
    const [tries, setTries] = useState(0);
    const [part, setPart] = useState<typeof known | 'failed'>(known);
    useEffect(() => {
      if (known) return setPart(known);
      let isShown = true;
      const take = (result: typeof part) => {
        if (isShown) setPart(result);
      };
      load().then(
        (Part) => {
          known = { Part };
          take(known);
        },
        () => take('failed'),
      );
      return () => {
        isShown = false;
      };
    }, [tries]);
    const [tryAgain] = useState(() => () => {
      setPart(null);
      setTries((before) => before + 1);
    });
    return { part, tryAgain };
  };
}
