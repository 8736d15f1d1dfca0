import { type RefObject, useRef, useState } from 'react';
import { Question } from '../../ui/Question.tsx';
import type { StopKind } from './leg.ts';
import { STOP_WORDS } from './navigate-words.ts';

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
  const keep = () => setAskedFor(null);
  return {
    isAsking: key !== null && askedFor === key,
    ask: () => setAskedFor(key),
    keep,
    stop(act) {
      keep();
      act();
    },
    asker,
  };
}

export function StopConfirm({
  kind,
  question,
  onStop,
}: {
  kind: StopKind;
  question: StopQuestion;
  onStop(): void;
}) {
  const { title, body, keepAction, stopAction } = STOP_WORDS[kind];
  return (
    <Question
      title={title}
      keep={keepAction}
      act={stopAction}
      onKeep={question.keep}
      onAct={() => question.stop(onStop)}
      asker={question.asker}
    >
      {body}
    </Question>
  );
}
