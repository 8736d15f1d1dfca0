import { type FormEvent, useEffect, useRef, useState } from 'react';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { NAME_MAX } from '../records/name-rules.ts';
import { Button } from '../ui/Button.tsx';
import { Card } from '../ui/Card.tsx';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import styles from './DropCard.module.css';
import { dropCardRejectionText, MARK_SAVED as WORDS } from './marks-words.ts';

/** A mark that was just dropped, and the position it is named by. */
export interface DroppedMark {
  id: string;
  name: string;
}

export interface DropCardProps {
  mark: DroppedMark;
  /** The route that is open for building. */
  route: { name: string; append(markId: string): Promise<ChangeAnswer> } | null;
  onName(id: string, name: string): Promise<ChangeAnswer>;
  onDiscard(id: string): Promise<ChangeAnswer>;
  onDismiss(): void;
}

/** What can be done with a mark right after it was dropped. To be keyed by the mark. */
export function DropCard({ mark, route, onName, onDiscard, onDismiss }: DropCardProps) {
  const [name, setName] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  const card = useRef<HTMLElement>(null);
  useEscapeHandler(true, onDismiss);
  useEffect(() => {
    const before = document.activeElement;
    const element = card.current;
    element?.querySelector('input')?.focus({ preventScroll: true });
    return () => {
      const { activeElement } = document;
      const isLost =
        !activeElement || activeElement === document.body || element?.contains(activeElement);
      if (isLost && before instanceof HTMLElement && before.isConnected) {
        before.focus({ preventScroll: true });
      }
    };
  }, []);
  const act = async (change: () => Promise<ChangeAnswer>, then: () => void) => {
    setBusy(true);
    const answer = await change();
    setBusy(false);
    setError(answer.ok ? null : dropCardRejectionText(answer.rejection));
    if (answer.ok) then();
  };
  const rename = (event: FormEvent) => {
    event.preventDefault();
    const wanted = name.trim();
    if (wanted !== '' && !isBusy)
      void act(
        () => onName(mark.id, wanted),
        () => setName(''),
      );
  };
  return (
    <Card
      isRaised
      ref={card}
      className={styles.card}
      aria-label={WORDS.head}
      data-testid="chart.dropCard"
    >
      <h2>{WORDS.head}</h2>
      <p className={styles.position}>{mark.name}</p>
      <form onSubmit={rename}>
        <TextInput
          aria-label={WORDS.name}
          placeholder={WORDS.name}
          maxLength={NAME_MAX}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <Button type="submit" disabled={isBusy || name.trim() === ''}>
          {WORDS.save}
        </Button>
      </form>
      <Alert>{error}</Alert>
      <div className={styles.actions}>
        {route && (
          <Button
            aria-label={WORDS.addToLabel(route.name)}
            disabled={isBusy}
            onClick={() => void act(() => route.append(mark.id), onDismiss)}
          >
            {WORDS.addTo(route.name)}
          </Button>
        )}
        <Button
          look="outline"
          aria-label={WORDS.dismissLabel}
          disabled={isBusy}
          onClick={onDismiss}
        >
          {WORDS.dismiss}
        </Button>
        <Button
          look="outline"
          className={styles.destructive}
          aria-label={WORDS.discardLabel(mark.name)}
          disabled={isBusy}
          onClick={() => void act(() => onDiscard(mark.id), onDismiss)}
        >
          {WORDS.discard}
        </Button>
      </div>
      <p className={styles.explainer}>{WORDS.explainer}</p>
    </Card>
  );
}
