import { type RefObject, useRef, useState } from 'react';
import { Button } from '../ui/Button.tsx';
import { Question } from '../ui/Question.tsx';
import { type NavigationLeg, type StopKind, stopKindOf } from './leg.ts';
import { NAVIGATE_WORDS, STOP_WORDS } from './navigate-words.ts';
import { useNavigator } from './use-navigator.ts';

export interface StopQuestion {
  isAsking: boolean;
  ask(): void;
  keep(): void;
  stop(act: () => void): void;
  /** The control that asks: it gets the focus back. */
  asker: RefObject<HTMLButtonElement | null>;
}

/** Asks before navigation ends. The question belongs to what is navigated to, and goes with it. */
export function useStopConfirm(key: string | null): StopQuestion {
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

/** Ends the leg or the route, once the question is answered. */
export function StopNavigating({
  leg,
  isRoute,
  question,
  isShort = false,
}: {
  leg: NavigationLeg;
  isRoute: boolean;
  question: StopQuestion;
  /** The question has to fit on one line. */
  isShort?: boolean;
}) {
  const navigator = useNavigator();
  const { asker, isAsking, ask } = question;
  const kind = stopKindOf(leg, isRoute);
  if (isAsking)
    return (
      <StopNavigatingConfirm
        kind={kind}
        question={question}
        isShort={isShort}
        onStop={() => navigator.stop()}
      />
    );
  const { stripAction, panelAction } = STOP_WORDS[kind];
  return (
    <Button
      ref={asker}
      look="outline"
      wide={!isShort}
      aria-label={isRoute ? NAVIGATE_WORDS.endRoute : NAVIGATE_WORDS.stop(leg.name)}
      data-testid="chart.navigateStop"
      onClick={ask}
    >
      {isShort ? stripAction : panelAction}
    </Button>
  );
}

export function StopNavigatingConfirm({
  kind,
  question,
  isShort = false,
  onStop,
}: {
  kind: StopKind;
  question: StopQuestion;
  isShort?: boolean;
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
      {isShort ? null : body}
    </Question>
  );
}
