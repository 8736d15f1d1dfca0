import { type RefObject, useEffect, useRef, useState } from 'react';
import { Button } from '../../ui/Button.tsx';
import type { StopKind } from './leg.ts';
import { STOP_WORDS } from './navigate-words.ts';
import styles from './StopConfirm.module.css';

export interface StopQuestion {
  isAsking: boolean;
  ask(): void;
  keep(): void;
  stop(act: () => void): void;
  /** The control that asks: it gets the focus back. */
  asker: RefObject<HTMLButtonElement | null>;
}

/** Asks before navigation ends. The question belongs to what is navigated to, and goes with it. */
export function useStopQuestion(key: string | null): StopQuestion {
  const [askedFor, setAskedFor] = useState<string | null>(null);
  const asker = useRef<HTMLButtonElement>(null);
  const isAnswered = useRef(false);
  const isAsking = key !== null && askedFor === key;
  useEffect(() => {
    if (isAsking || !isAnswered.current) return;
    isAnswered.current = false;
    asker.current?.focus();
  }, [isAsking]);
  const answer = () => {
    isAnswered.current = true;
    setAskedFor(null);
  };
  return {
    isAsking,
    ask: () => setAskedFor(key),
    keep: answer,
    stop(act) {
      answer();
      act();
    },
    asker,
  };
}

export function StopConfirm({
  kind,
  onKeep,
  onStop,
}: {
  kind: StopKind;
  onKeep(): void;
  onStop(): void;
}) {
  const { title, body, keepAction, stopAction } = STOP_WORDS[kind];
  const keep = useRef<HTMLButtonElement>(null);
  useEffect(() => keep.current?.focus(), []);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a question is no form field
    <div role="group" aria-label={`${title} ${body}`} className={styles.question}>
      <strong>{title}</strong>
      <p>{body}</p>
      <div className={styles.answers}>
        <Button ref={keep} onClick={onKeep}>
          {keepAction}
        </Button>
        <Button look="outline" onClick={onStop}>
          {stopAction}
        </Button>
      </div>
    </div>
  );
}
