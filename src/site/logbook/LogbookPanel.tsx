/*
 * Picks what the logbook panel shows: one passage, a text for an empty logbook, or the list. The
 * passages and the shown one come from the logbook context, while the state of the form is held
 * here, so that the notice, the back button and the editor work on the same typed text. Opening a
 * passage shows it, remembers it for the list, sets the form and moves the camera. An edit travels
 * from the form through `save` to the stored record, and the answer returns to the form.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useBoatPosition, usePositionFact } from '../position/use-boat-position.ts';
import { changeAnswer } from '../records/change-answer.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { Button } from '../ui/Button.tsx';
import { bringIntoSight } from '../ui/bring-into-sight.ts';
import { IconButton } from '../ui/IconButton.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import styles from './Logbook.module.css';
import { useLogbook } from './logbook-context.tsx';
import { PassageEditor, usePassageForm } from './PassageEditor.tsx';
import { PassageList } from './PassageList.tsx';
import { PassageView } from './PassageView.tsx';
import { deleteLocalPassage, editLocalPassage } from './passage-actions.ts';
import type { PassageSummary } from './passage-summary.ts';
import { passageNoticeText, PASSAGE_LOG as WORDS } from './passage-words.ts';

const CLOSE_UP_ZOOM = 14;

/** The recorded passages, and the one that the user looks at. */
export function LogbookPanel() {
  const { userId, camera } = useChartScreen();
  const { passages, shown: listed, show, phase, recorder } = useLogbook();
  const edit = usePassageForm();
  // What was typed stays though its passage was deleted elsewhere.
  const shown = listed ?? (edit.isChanged ? edit.opened : null);
  /** The passage that was looked at last: its row is where the list goes on. */
  const [left, setLeft] = useState<string | null>(null);
  const position = useBoatPosition();
  // A stale fix counts as no fix, so the warning below also appears when positions have stopped
  // coming while the state still says `fixed`.
  const hasFix = usePositionFact(position, ({ state, stale }) => state.kind === 'fixed' && !stale);

  // A track without bounds leaves the camera where it is.
  const frame = (passage: PassageSummary) => {
    const { bounds } = passage.track;
    if (bounds) camera.fitBounds(bounds, CLOSE_UP_ZOOM);
  };
  const view = useRef<HTMLDivElement>(null);
  // The effect below depends on the id and not on the passage object, so a new summary of the same
  // passage does not scroll the panel again.
  const shownId = shown?.id ?? null;
  const isEditing = edit.form !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the form stands where the passage was
  useEffect(() => {
    // A passage is read from its head, and so is its form.
    const place = shownId && view.current?.querySelector<HTMLElement>('[data-passage]');
    // With no passage shown `place` is null, and the scrolling is left to the list, which seeks
    // the row in `left`.
    if (place) bringIntoSight(place, 'top');
  }, [shownId, isEditing]);

  // Typed text is dropped here without a question, so callers must check `edit.isChanged` first.
  // The list need not: unsaved changes keep `shown` set, and the list is then not drawn.
  const open = (passage: PassageSummary, toEdit = false) => {
    show(passage.id);
    setLeft(passage.id);
    if (toEdit) edit.open(passage);
    else edit.leave();
    frame(passage);
  };
  // With unsaved text the editor asks what to do and nothing else happens: the notice stays, so
  // the user can press its button again afterwards.
  const review = (passage: PassageSummary) => {
    if (edit.isChanged) return edit.setAsking(true);
    recorder.dismissNotice();
    open(passage, true);
  };
  // Sends the changed fields and not the whole form, so fields that the user left alone are not
  // part of the edit.
  const save = async ({ id }: PassageSummary) => {
    const answer = await changeAnswer(() =>
      editLocalPassage(hostPlatform, userId, id, edit.changes, Date.now()),
    );
    // A refused edit keeps the form and its text; the editor reads the returned answer to say why.
    if (answer.ok) edit.leave();
    return answer;
  };
  // `leave` also clears `edit.opened`, which `shown` falls back on; `show(null)` alone could not
  // close a passage that is gone from the list but has a form.
  const back = () => {
    if (edit.isChanged) return edit.setAsking(true);
    edit.leave();
    show(null);
  };

  let body: ReactNode = (
    <PassageList
      passages={passages}
      left={left}
      onOpen={open}
      onRemove={({ id }) => deleteLocalPassage(hostPlatform, userId, id, Date.now())}
    />
  );
  // Tested before the empty logbook, since a passage deleted elsewhere can still stand here with
  // its unsaved text when no others are left.
  if (shown) {
    body = (
      <PassageView
        passage={shown}
        editor={
          edit.form && <PassageEditor passage={shown} edit={edit} onSave={() => save(shown)} />
        }
        onFit={() => frame(shown)}
        onEdit={() => edit.open(shown)}
        onBack={back}
      />
    );
  } else if (passages.length === 0) {
    // A recording under way, paused or not, is not yet among `passages`, so the empty logbook gets
    // other words than when nothing is being recorded.
    const isFirst = phase === 'recording' || phase === 'paused';
    body = (
      <div className={styles.empty}>
        <SfIcon name="point.topleft.down.to.point.bottomright.curvepath" size={32} />
        <h3>{isFirst ? WORDS.firstTitle : WORDS.emptyTitle}</h3>
        <p>{isFirst ? WORDS.firstBody : WORDS.emptyBody}</p>
      </div>
    );
  }
  return (
    <div
      ref={view}
      className={styles.panel}
      data-yields={shown !== null && !edit.form}
      data-testid="chart.logbook"
    >
      <RecorderNotice onReview={review} />
      {phase === 'recording' && !hasFix && <p className={styles.warning}>{WORDS.noFix}</p>}
      {body}
      <Provisos />
    </div>
  );
}

/** What the recorder last did, until the user has read it. */
function RecorderNotice({ onReview }: { onReview(passage: PassageSummary): void }) {
  const { notice, passages, recorder } = useLogbook();
  if (!notice) return null;
  const { eyebrow, body, icon } = passageNoticeText(notice, passages);
  // The saved passage may be gone from the list before the notice is read. `find` then gives
  // undefined and the review button is left out, while the text stays.
  const saved =
    notice.kind === 'saved' ? passages.find((passage) => passage.id === notice.id) : undefined;
  return (
    <section className={styles.notice} data-testid="chart.logbookNotice">
      <header>
        <SfIcon name={icon} size={18} />
        <h3>{eyebrow}</h3>
        <IconButton icon="xmark" label={WORDS.dismissNotice} onClick={recorder.dismissNotice} />
      </header>
      <p>{body}</p>
      {saved && <Button onClick={() => onReview(saved)}>{WORDS.reviewNotice}</Button>}
    </section>
  );
}

function Provisos() {
  const { isHosting } = useLogbook();
  return (
    <footer className={styles.provisos}>
      <strong>{WORDS.hostOnly}</strong>
      <p>{WORDS.storage}</p>
      {isHosting && <p>{WORDS.hosting}</p>}
      <p>{WORDS.background}</p>
      <p>{WORDS.disclaimer}</p>
    </footer>
  );
}
