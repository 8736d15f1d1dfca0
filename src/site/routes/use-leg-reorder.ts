/*
 * Moves a leg within its list by pointer or by keys, both through the same lift, move and drop
 * steps. The rows are measured once at the lift, and slots and shifts are worked out from those
 * figures until the leg is put down. The list itself changes only when `drop` calls `onMove`;
 * until then rows are merely shifted, so Escape has nothing to undo.
 */
import { type KeyboardEvent, type PointerEvent, type RefObject, useRef, useState } from 'react';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { DRAG_TUNING } from '../ui/pointer-tuning.ts';
import { usePointerDrag } from '../ui/use-pointer-drag.ts';
import {
  draggedShift,
  type LegLift,
  type LegRows,
  liftToSlot,
  rowShift,
  slotAtOffset,
} from './leg-lift.ts';
import { REORDER_WORDS as WORDS } from './routes-words.ts';

const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** Lifts a leg by keys or by the pointer, and puts it down elsewhere in its list. */
export function useLegReorder({
  names,
  list,
  announce,
  onMove,
}: {
  names: readonly string[];
  list: RefObject<HTMLElement | null>;
  announce(sentence: string): void;
  onMove(from: number, to: number): void;
}) {
  const [lift, setLift] = useState<LegLift | null>(null);
  const rows = useRef<LegRows>({ top: 0, tops: [], heights: [] });
  /** The same as `lift`, for several moves between two drawings. */
  const current = useRef(lift);
  // Both copies must change together here: the ref is right at once, the state at the next
  // drawing.
  const change = (next: LegLift | null) => {
    current.current = next;
    setLift(next);
  };
  const nameOf = ({ from }: LegLift) => names[from] ?? '';
  const tell = (next: LegLift) => announce(WORDS.lifted(nameOf(next), next.at + 1, names.length));

  // Measures before the lift is set, because `shiftOf` may move rows as soon as there is one.
  const liftLeg = (leg: number) => {
    rows.current = measureRows(list.current);
    const next = { from: leg, at: leg };
    change(next);
    tell(next);
  };
  // Does nothing when no leg is lifted or when `liftToSlot` hands back the same object. Pointer
  // moves are silent; moves by key are spoken.
  const moveTo = (slot: number, isSpoken: boolean) => {
    const before = current.current;
    const next = before && liftToSlot(before, slot, names.length);
    if (!next || next === before) return;
    change(next);
    if (isSpoken) tell(next);
  };
  // Reads the lift before clearing it. A leg put down at its own place is neither announced nor
  // moved.
  const drop = () => {
    const dropped = current.current;
    change(null);
    if (!dropped || dropped.at === dropped.from) return;
    announce(WORDS.dropped(nameOf(dropped), dropped.at + 1));
    onMove(dropped.from, dropped.at);
  };
  // After Escape during a drag the ref is null, so later pointer moves and the end of the drag do
  // nothing.
  useEscapeHandler(lift !== null, () => {
    if (lift) announce(WORDS.cancelled(nameOf(lift)));
    change(null);
  });

  // One drag serves the handles of all legs, so the pressed handle notes its leg here for
  // `onStart`.
  const grabbed = useRef(0);
  const drag = usePointerDrag({
    thresholdPx: DRAG_TUNING.reorderThresholdPx,
    onStart: () => liftLeg(grabbed.current),
    onMove: (_, { y }) => moveTo(slotAtOffset(y - rows.current.top, rows.current), false),
    onEnd: drop,
  });
  const handleOf = (leg: number) => ({
    onPointerDown(event: PointerEvent) {
      grabbed.current = leg;
      drag.handlers.onPointerDown(event);
    },
    // Arrow keys with nothing lifted, and other keys, return before `preventDefault` and keep
    // their usual effect. With the leg at slot 3, ArrowUp asks for slot 2.
    onKeyDown(event: KeyboardEvent) {
      const step = STEPS[event.key];
      if (event.key === ' ' || event.key === 'Enter') {
        if (lift) drop();
        else liftLeg(leg);
      } else if (step && lift) moveTo(lift.at + step, true);
      else return;
      event.preventDefault();
    },
  });
  /** How far a row stands from its place in the list. */
  const shiftOf = (leg: number): number => {
    // Under the pointer the lifted row follows the drag distance; the other rows, and a row lifted
    // by key, move by slots.
    if (!lift) return 0;
    return drag.dragging && leg === lift.from
      ? draggedShift(drag.delta.dy, lift, rows.current)
      : rowShift(leg, lift, rows.current);
  };
  return { lift, handleOf, shiftOf };
}

/**
 * Tops are relative to the list: a list at 200 with a row at 240 gives 40. Each direct child
 * counts as a row, so children must stand in the order of `names`. Without a list the arrays are
 * empty.
 */
function measureRows(list: HTMLElement | null): LegRows {
  const top = list?.getBoundingClientRect().top ?? 0;
  const boxes = [...(list?.children ?? [])].map((row) => row.getBoundingClientRect());
  return {
    top,
    tops: boxes.map((box) => box.top - top),
    heights: boxes.map(({ height }) => height),
  };
}
