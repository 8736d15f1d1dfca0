import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react';
import { Button } from '../../ui/Button.tsx';
import { Alert } from '../../ui/Message.tsx';

const WORDS = {
  failed: 'This part of the application could not be loaded. The chart goes on without it.',
  again: 'Try again',
};

/**
 * A part of a panel whose code comes when it is first shown. When that fails, as it does without a
 * connection, the part says so; the chart around it doesn't notice.
 */
export function loadedLater<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  return function LoadedLater(props) {
    const [tries, setTries] = useState(0);
    const [loaded, setLoaded] = useState<{ Part: ComponentType<Props> } | 'failed' | null>(null);
    useEffect(() => {
      let isShown = true;
      const take = (result: typeof loaded) => {
        if (isShown) setLoaded(result);
      };
      load().then(
        (Part) => take({ Part }),
        () => take('failed'),
      );
      return () => {
        isShown = false;
      };
    }, [tries]);
    if (!loaded) return <div className="mirl-panel-busy" aria-busy="true" />;
    if (loaded !== 'failed') return <loaded.Part {...props} />;
    const tryAgain = () => {
      setLoaded(null);
      setTries(tries + 1);
    };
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
