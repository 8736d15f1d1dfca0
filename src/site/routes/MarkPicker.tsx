import { useMemo, useRef, useState } from 'react';
import { sortWaypoints } from '../marks/mark-list.ts';
import type { WaypointRecord } from '../marks/waypoint-model.ts';
import { Button } from '../ui/Button.tsx';
import { Select } from '../ui/Field.tsx';
import styles from './Routes.module.css';
import { ROUTES_WORDS as WORDS } from './routes-words.ts';

/** A list that is closed changes within the press of a key; a choice from the open list takes a hand longer. */
const KEY_PRESS_MS = 60;

/**
 * Adds the mark that is chosen. Keys go through a closed list mark by mark, and letters jump in it: what
 * they come past is only shown until Return or the button beside it adds it.
 */
export function MarkPicker({
  marks,
  isFull,
  onAdd,
}: {
  marks: readonly WaypointRecord[];
  isFull: boolean;
  onAdd(markId: string): void;
}) {
  const [shownId, setShownId] = useState('');
  const list = useRef<HTMLSelectElement>(null);
  /** Keys that may still change the closed list. A timer, unlike a clock, waits for a page that is busy. */
  const keys = useRef(0);
  const add = (id: string) => {
    setShownId('');
    if (id) onAdd(id);
  };
  const isShown = marks.some(({ id }) => id === shownId);
  const byName = useMemo(() => sortWaypoints(marks, 'name', null), [marks]);
  return (
    <div className={styles.picker}>
      <Select
        ref={list}
        aria-label={WORDS.addMark}
        value={isShown ? shownId : ''}
        disabled={isFull || marks.length === 0}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') {
            keys.current += 1;
            setTimeout(() => {
              keys.current -= 1;
            }, KEY_PRESS_MS);
          } else if (isShown) {
            event.preventDefault();
            add(shownId);
          }
        }}
        onChange={({ target }) => {
          if (keys.current > 0) setShownId(target.value);
          else add(target.value);
        }}
      >
        <option value="">{WORDS.addMark}</option>
        {byName.map((mark) => (
          <option key={mark.id} value={mark.id}>
            {mark.name}
          </option>
        ))}
      </Select>
      {isShown && !isFull && (
        <Button
          onClick={() => {
            add(shownId);
            list.current?.focus();
          }}
        >
          {WORDS.addMark}
        </Button>
      )}
    </div>
  );
}
