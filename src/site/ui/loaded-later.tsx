import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react';
import { onLineMaybeBack } from '../device/line-back.ts';
import { Button } from './Button.tsx';
import { Alert } from './Message.tsx';
import { whenIdle } from './when-idle.ts';

const WORDS = {
  failed: 'This part could not be loaded. It comes by itself once there is a connection.',
  again: 'Try again',
};

/** How to fetch what somebody is likely to open, and nobody has fetched yet. */
const partsAhead = new Set<() => Promise<unknown>>();

/** Has code fetched before it is needed: it may be opened when there is no connection any more. */
export const loadAhead = (fetchPart: () => Promise<unknown>): void =>
  void partsAhead.add(fetchPart);

/**
 * A part of a page whose code comes when it is first shown. When that fails, as it does without a
 * connection, the part says so until it can come; the chart around it doesn't notice.
 */
export function loadedLater<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const { usePart, fetchPart } = loadedOnce(load);
  loadAhead(fetchPart);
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
 * Fetches panels and pages before they are opened, one after the other, whenever the browser has time
 * to spare. Answers whether it got all of them.
 */
export async function loadPartsAhead(): Promise<boolean> {
  // One part may name others.
  for (const fetchPart of partsAhead) {
    await new Promise<void>((resolve) => whenIdle(resolve));
    // A failure shows when the part is opened.
    await fetchPart().then(
      () => partsAhead.delete(fetchPart),
      () => undefined,
    );
  }
  return partsAhead.size === 0;
}

/** A part that has no place of its own to say so: it comes as soon as it can be loaded. */
export function loadedQuietly<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): FunctionComponent<Props> {
  const { usePart } = loadedOnce(load);
  return function LoadedQuietly(props) {
    const { part } = usePart();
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
    const [look] = useState(() => () => void fetchPart().then(setPart, () => setPart('failed')));
    const isMissing = !part || part === 'failed';
    useEffect(() => {
      if (!isMissing) return;
      look();
      return onLineMaybeBack(look);
    }, [isMissing, look]);
    const tryAgain = () => {
      setPart(null);
      look();
    };
    return { part, tryAgain };
  };
  return { usePart, fetchPart };
}
