import { useCallback, useState } from 'react';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import { MARK_REMOVAL as WORDS } from './marks-words.ts';
import type { WaypointChanges } from './waypoint-changes.ts';

interface NamedMark {
  id: string;
  name: string;
}

export interface MarkRemoval {
  /** Deletes marks at once, or asks first: before several go, and before one that routes lead over. */
  remove(marks: readonly NamedMark[]): Promise<void>;
  keep(): void;
  confirm(): Promise<void>;
  asked: { marks: readonly NamedMark[]; routes: readonly string[] } | null;
  /** How many marks the device refused to delete. */
  refused: number;
}

/** `onRemoved` has to stay the same function. */
export function useMarkRemoval(
  changes: Pick<WaypointChanges, 'remove' | 'routesWith'>,
  onRemoved?: () => void,
): MarkRemoval {
  const [asked, setAsked] = useState<MarkRemoval['asked']>(null);
  const [refused, setRefused] = useState(0);
  const removeNow = useCallback(
    async (marks: readonly NamedMark[]) => {
      const answer = await changes.remove(marks.map(({ id }) => id));
      const isGone = answer.ok || answer.rejection === 'not-found';
      setRefused(isGone ? 0 : marks.length);
      if (!isGone) return;
      setAsked(null);
      onRemoved?.();
    },
    [changes, onRemoved],
  );
  const remove = useCallback(
    async (marks: readonly NamedMark[]) => {
      if (marks.length === 0) return;
      const routes = await changes.routesWith(marks.map(({ id }) => id)).catch(() => null);
      setRefused(routes ? 0 : marks.length);
      if (routes && (routes.length > 0 || marks.length > 1)) setAsked({ marks, routes });
      else if (routes) await removeNow(marks);
    },
    [changes, removeNow],
  );
  const keep = useCallback(() => {
    setAsked(null);
    setRefused(0);
  }, []);
  const confirm = async () => {
    if (asked) await removeNow(asked.marks);
  };
  return { remove, keep, confirm, asked, refused };
}

/** The question, while it stands, and what went wrong. */
export function MarkRemovalQuestion({
  removal: { asked, refused, keep, confirm },
}: {
  removal: MarkRemoval;
}) {
  const failure = <Alert>{refused > 0 && WORDS.failed(refused)}</Alert>;
  if (!asked) return failure;
  const { marks, routes } = asked;
  return (
    <Question
      title={WORDS.question(marks.map(({ name }) => name))}
      keep={WORDS.keep}
      act={WORDS.act}
      onKeep={keep}
      onAct={() => void confirm()}
    >
      {routes.length > 0 && <p>{WORDS.routes(routes, marks.length)}</p>}
      <p>{WORDS.isFinal}</p>
      {failure}
    </Question>
  );
}
