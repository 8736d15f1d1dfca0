import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-screen.ts';
import { activeOrFirstEnabled, type ContextMenuItem, nextEnabledIndex } from './menu-highlight.ts';

export interface ContextMenuState {
  open: boolean;
  /** Where its first corner lies in the window. */
  at: ScreenPoint;
  /** -1 while nothing is highlighted. */
  activeIndex: number;
}

const CLOSED: ContextMenuState = { open: false, at: { x: 0, y: 0 }, activeIndex: -1 };

export type ContextMenuApi = ReturnType<typeof useContextMenu>;

export function useContextMenu(items: readonly ContextMenuItem[]) {
  const [state, setState] = useState(CLOSED);
  const menu = useRef<HTMLDivElement>(null);
  const { map } = useChartScreen();
  const close = useCallback(() => setState(CLOSED), []);
  /** Closes it from within: the keyboard goes back to the chart. */
  const leave = () => {
    close();
    map?.getCanvas().focus({ preventScroll: true });
  };
  const openAt = useCallback(
    (at: ContextMenuState['at']) => setState({ open: true, at, activeIndex: -1 }),
    [],
  );
  useEffect(() => {
    if (!state.open) return;
    const onPointerDown = ({ target }: PointerEvent) => {
      if (!menu.current?.contains(target as Node)) close();
    };
    document.addEventListener('pointerdown', onPointerDown, true);
    window.addEventListener('resize', close);
    return () => {
      document.removeEventListener('pointerdown', onPointerDown, true);
      window.removeEventListener('resize', close);
    };
  }, [state.open, close]);

  const highlight = (activeIndex: number) => setState((before) => ({ ...before, activeIndex }));
  const choose = (index: number) => {
    const item = items[index];
    if (!item || item.disabled) return;
    leave();
    item.onSelect();
  };
  const current = activeOrFirstEnabled(items, state.activeIndex);
  const keys: Record<string, () => void> = {
    ArrowDown: () => highlight(nextEnabledIndex(items, current, 1)),
    ArrowUp: () => highlight(nextEnabledIndex(items, current, -1)),
    Home: () => highlight(nextEnabledIndex(items, -1, 1)),
    End: () => highlight(nextEnabledIndex(items, 0, -1)),
    Enter: () => choose(current),
    ' ': () => choose(current),
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // The focus moves on first: it starts from what has it.
    if (event.key === 'Tab') setTimeout(close);
    const act = keys[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };
  return {
    state,
    close,
    leave,
    openAt,
    current,
    menuProps: { ref: menu, onKeyDown },
    itemProps: (index: number) =>
      ({
        role: 'menuitem',
        tabIndex: index === current ? 0 : -1,
        'aria-disabled': items[index]?.disabled || undefined,
        onClick: () => choose(index),
        // A menu that opens under a pointer at rest is entered by it, but not chosen from.
        onPointerMove: () => index !== state.activeIndex && highlight(index),
      }) as const,
  };
}
