/*
 * Draws the list of passages through a window, with spacers standing in for the height of rows
 * that are left out. Three rows are named to the window besides those in sight: the one the user
 * returns to, the one with an open delete question and the one with focus. On mounting, the list
 * scrolls to the first of these, then lets go of it once scrolling has begun.
 */
import { useEffect, useRef, useState } from 'react';
import { bringIntoSight, scrollContainerOf } from '../ui/bring-into-sight.ts';
import { useListWindow } from '../ui/use-list-window.ts';
import styles from './Logbook.module.css';
import { LogbookRow } from './LogbookRow.tsx';
import type { PassageSummary } from './passage-summary.ts';

/** The passages, each with the picture of its track. Of many, those near what is seen are drawn. */
export function PassageList({
  passages,
  left,
  onOpen,
  onRemove,
}: {
  passages: readonly PassageSummary[];
  /** The passage from which the user comes back to the list. */
  left: string | null;
  onOpen(passage: PassageSummary, toEdit: boolean): void;
  /**
   * A rejection passes on to the row, which shows it.
   */
  onRemove(passage: PassageSummary): Promise<unknown>;
}) {
  // One id for the whole list, so asking about a second passage closes the question on the first.
  const [askedAbout, askAbout] = useState<string | null>(null);
  // Takes `left` at mounting; later values of the prop are not followed.
  const [sought, setSought] = useState(left);
  const [focused, setFocused] = useState<string | null>(null);
  const list = useRef<HTMLUListElement>(null);
  // Gives -1 for null and for a passage that has since been deleted.
  const placeOf = (id: string | null) => passages.findIndex((passage) => passage.id === id);
  const { first, last, spacers } = useListWindow(passages.length, list, [
    placeOf(sought),
    placeOf(askedAbout),
    placeOf(focused),
  ]);
  const place = placeOf(sought);
  // `last` is exclusive: with a window from 20 to 30, place 29 is drawn and 30 is not. A place of
  // -1 lies before any window, so a deleted passage is not sought.
  const isDrawn = place >= first && place < last;
  useEffect(() => {
    const row = isDrawn && list.current?.querySelector<HTMLElement>(`[data-passage="${sought}"]`);
    if (!row) return;
    // Once the list has scrolled, its window is there by itself.
    const arrive = () => setSought(null);
    // The listener is added before the row is brought into sight, so the scroll that this causes
    // is the one it hears. If the row needs no scrolling, it waits for the user's first scroll.
    const container = scrollContainerOf(row);
    container?.addEventListener('scroll', arrive, { once: true });
    bringIntoSight(row);
    return () => container?.removeEventListener('scroll', arrive);
  }, [isDrawn, sought]);
  return (
    <ul
      ref={list}
      className={styles.list}
      onFocus={({ target }) =>
        setFocused(target.closest<HTMLElement>('[data-passage]')?.dataset.passage ?? null)
      }
    >
      {spacers.above > 0 && <li aria-hidden="true" style={{ height: spacers.above }} />}
      {passages.slice(first, last).map((passage, index) => (
        <LogbookRow
          key={passage.id}
          passage={passage}
          place={first + index + 1}
          count={passages.length}
          isAsking={askedAbout === passage.id}
          onOpen={(toEdit) => onOpen(passage, toEdit)}
          onAsk={(asks) => askAbout(asks ? passage.id : null)}
          onRemove={async () => {
            // If this rejects, the next line is skipped and the question stays open to show the
            // refusal.
            await onRemove(passage);
            askAbout(null);
          }}
        />
      ))}
      {spacers.below > 0 && <li aria-hidden="true" style={{ height: spacers.below }} />}
    </ul>
  );
}
