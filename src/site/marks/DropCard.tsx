import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { NAME_MAX } from '../records/name-rules.ts';
import { Button } from '../ui/Button.tsx';
import { Card } from '../ui/Card.tsx';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import styles from './DropCard.module.css';
import { MarkRemovalQuestion, useMarkRemoval } from './mark-removal.tsx';
import { dropCardRejectionText, MARK_SAVED as WORDS } from './marks-words.ts';
import type { WaypointChanges } from './waypoint-changes.ts';

/** A mark that was just dropped, and the position it is named by. */
export interface DroppedMark {
  id: string;
  name: string;
  lat: number;
  lon: number;
}

export interface DropCardProps {
  mark: DroppedMark;
  /** The route that is open for building. */
  route: { name: string; append(markId: string): Promise<ChangeAnswer> } | null;
  /** Both have to stay the same. */
  changes: Pick<WaypointChanges, 'edit' | 'remove' | 'routesWith'>;
  onDismiss(): void;
}

/** What can be done with a mark right after it was dropped. To be keyed by the mark. */
export function DropCard({ mark, route, changes, onDismiss }: DropCardProps) {
  const [name, setName] = useState('');
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  const card = useRef<HTMLElement>(null);
  const { typed, saveTyped, savedName } = useTypedName(mark, changes);
  const removal = useMarkRemoval(changes, onDismiss);
  const act = async (change: () => Promise<ChangeAnswer>, then: () => void) => {
    if (isBusy) return;
    setBusy(true);
    const answer = await change();
    setBusy(false);
    setError(answer.ok ? null : dropCardRejectionText(answer.rejection));
    if (answer.ok) then();
  };
  // A name that was refused once keeps nobody from the chart.
  const finish = () => (error === null ? void act(saveTyped, onDismiss) : onDismiss());
  useEscapeHandler(true, finish);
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
  const type = (text: string) => {
    typed.current = text;
    setName(text);
    setError(null);
  };
  const rename = (event: FormEvent) => {
    event.preventDefault();
    if (name.trim() !== '') void act(saveTyped, () => setName(''));
  };
  const addTo = async ({ append }: NonNullable<typeof route>) => {
    const named = await saveTyped();
    return named.ok ? append(mark.id) : named;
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
      <MarkRemovalQuestion removal={removal} />
      {/* A phone has no room for both. */}
      <div hidden={removal.asked !== null} className={styles.choices}>
        <form onSubmit={rename}>
          <TextInput
            aria-label={WORDS.name}
            placeholder={WORDS.name}
            maxLength={NAME_MAX}
            value={name}
            onChange={(event) => type(event.target.value)}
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
              onClick={() => void act(() => addTo(route), onDismiss)}
            >
              {WORDS.addTo(route.name)}
            </Button>
          )}
          <Button look="outline" aria-label={WORDS.dismissLabel} disabled={isBusy} onClick={finish}>
            {WORDS.dismiss}
          </Button>
          <Button
            look="outline"
            className={styles.destructive}
            aria-label={WORDS.discardLabel(mark.name)}
            disabled={isBusy}
            onClick={() => void removal.remove([{ id: mark.id, name: savedName }])}
          >
            {WORDS.discard}
          </Button>
        </div>
        <p className={styles.explainer}>{WORDS.explainer}</p>
      </div>
    </Card>
  );
}

/** What was typed is the mark's name, however its card goes: the next mark may already be there. */
function useTypedName({ id, name }: DroppedMark, changes: Pick<WaypointChanges, 'edit'>) {
  const typed = useRef('');
  const [savedName, setSavedName] = useState(name);
  const saveTyped = useCallback(async (): Promise<ChangeAnswer> => {
    const wanted = typed.current.trim();
    if (wanted === '') return { ok: true, id };
    typed.current = '';
    const answer = await changes.edit(id, { name: wanted });
    if (answer.ok) setSavedName(wanted);
    else typed.current ||= wanted;
    return answer;
  }, [id, changes]);
  useEffect(() => () => void saveTyped(), [saveTyped]);
  return { typed, saveTyped, savedName };
}
