import { memo, useRef, useState } from 'react';
import { formatRange } from '../../instruments/position-fix/position-formats.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { VISIBILITY_WORDS } from '../marks/chart-visibility.ts';
import { WAYPOINT_PANEL } from '../marks/marks-words.ts';
import panels from '../marks/panels.module.css';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { Button } from '../ui/Button.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import { EXPORT_TITLE } from './gpx/gpx-words.ts';
import { RouteNameForm } from './RouteNameForm.tsx';
import type { ResolvedRoute } from './route-plans.ts';
import { routeRejectionText, ROUTES_WORDS as WORDS } from './routes-words.ts';

/** What a row can ask for. Must stay the same object, or every row is drawn anew. */
export interface RouteRowActions {
  open(id: string): void;
  toggleShown(id: string): void;
  rename(id: string, name: string): Promise<ChangeAnswer>;
  remove(id: string): Promise<ChangeAnswer>;
  saveAsFile(id: string): void;
}

export const RouteRow = memo(function RouteRow({
  planned: { route, entries, lengthM },
  isOpen,
  isShown,
  isHeld,
  matchedMark,
  units,
  actions,
}: {
  planned: ResolvedRoute;
  isOpen: boolean;
  isShown: boolean;
  isHeld: boolean;
  /** The mark by which a search has found the route. */
  matchedMark: string | null;
  units: DistanceUnits;
  actions: RouteRowActions;
}) {
  const { id, name } = route;
  const [more, setMore] = useState<'menu' | 'rename' | 'remove' | null>(null);
  const moreButton = useRef<HTMLButtonElement>(null);
  const [error, setError] = useState<string | null>(null);
  const close = () => setMore(null);
  const remove = async () => {
    const answer = await actions.remove(id);
    if (!answer.ok) setError(routeRejectionText(answer.rejection));
  };
  return (
    <li className={panels.row} data-current={isOpen}>
      <IconButton
        icon={isShown ? 'eye' : 'eye.slash'}
        label={isShown ? VISIBILITY_WORDS.hide(name) : VISIBILITY_WORDS.show(name)}
        aria-pressed={isShown}
        onClick={() => actions.toggleShown(id)}
      />
      <button
        type="button"
        className={panels.main}
        aria-current={isOpen || undefined}
        onClick={() => actions.open(id)}
      >
        <strong>{name}</strong>
        <span className={panels.figures}>
          {WORDS.markCount(entries.length, lengthM > 0 ? formatRange(lengthM, units) : null)}
        </span>
        {isHeld && <small>{WAYPOINT_PANEL.heldConflict}</small>}
        {matchedMark !== null && (
          <span className={panels.note}>{WORDS.matchedMark(matchedMark)}</span>
        )}
      </button>
      <IconButton
        ref={moreButton}
        icon="ellipsis"
        label={WORDS.more(name)}
        aria-expanded={more !== null}
        onClick={() => setMore(more === null ? 'menu' : null)}
      />
      {more === 'menu' && (
        <div className={panels.actions}>
          <Button look="outline" onClick={() => setMore('rename')}>
            {WORDS.rename}
          </Button>
          <Button
            look="outline"
            onClick={() => {
              close();
              actions.saveAsFile(id);
            }}
          >
            {EXPORT_TITLE}
          </Button>
          <Button look="outline" onClick={() => setMore('remove')}>
            {WORDS.remove}
          </Button>
        </div>
      )}
      {more === 'rename' && (
        <RouteNameForm
          heading={WORDS.rename}
          initial={name}
          onCancel={close}
          onSubmit={async (newName) => {
            const answer = await actions.rename(id, newName);
            if (answer.ok) close();
            return answer;
          }}
        />
      )}
      {more === 'remove' && (
        <Question
          title={WORDS.removeQuestion(name)}
          keep={WORDS.removeKeep}
          act={WORDS.remove}
          onKeep={close}
          onAct={() => void remove()}
          asker={moreButton}
        >
          <Alert>{error}</Alert>
        </Question>
      )}
    </li>
  );
});
