import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { Button } from './Button.tsx';
import { bringIntoSight, scrollContainerOf } from './bring-into-sight.ts';
import { useEscapeHandler } from './escape-stack.tsx';
import styles from './Question.module.css';

/**
 * "Are you sure?", asked in the place where the user pressed. The safe answer has the focus and the
 * Escape key; afterwards the focus returns to the control that asked.
 */
export function Question({
  title,
  keep,
  act,
  onKeep,
  onAct,
  asker,
  actTestId,
  children,
}: {
  title: string;
  /** The words of the safe answer, and of the other. */
  keep: string;
  act: string;
  onKeep(): void;
  onAct(): void;
  /** Needed only where the question takes the place of the control that asks. */
  asker?: RefObject<HTMLElement | null>;
  actTestId?: string;
  /** What will be lost, and what won't. */
  children?: ReactNode;
}) {
  const id = useId();
  const question = useRef<HTMLDivElement>(null);
  const keepButton = useRef<HTMLButtonElement>(null);
  const [focusedBefore] = useState(() => document.activeElement);
  useEscapeHandler(true, onKeep);
  useEffect(() => {
    // What will be lost is read first: a long question is shown from its head.
    keepButton.current?.focus({ preventScroll: true });
    if (question.current) showWhole(question.current);
    return () => {
      const { activeElement } = document;
      if (activeElement && activeElement !== document.body) return;
      const target = asker?.current ?? focusedBefore;
      if (target instanceof HTMLElement && target.isConnected) target.focus();
    };
  }, [asker, focusedBefore]);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a question is no form field
    <div
      ref={question}
      role="group"
      aria-labelledby={id}
      aria-describedby={children ? `${id}note` : undefined}
      className={styles.question}
      data-question
    >
      <strong id={id}>{title}</strong>
      {children && (
        <div id={`${id}note`} className={styles.note}>
          {children}
        </div>
      )}
      <div className={styles.answers}>
        <Button ref={keepButton} onClick={onKeep}>
          {keep}
        </Button>
        <Button look="outline" data-testid={actTestId} onClick={onAct}>
          {act}
        </Button>
      </div>
    </div>
  );
}

function showWhole(question: HTMLElement): void {
  if (scrollContainerOf(question)) {
    bringIntoSight(question);
    return;
  }
  const { top, bottom, height } = question.getBoundingClientRect();
  if (top >= 0 && bottom <= innerHeight) return;
  question.scrollIntoView({ block: height > innerHeight ? 'start' : 'nearest' });
}
