/*
 * Reduces what the pointer is doing to a single cursor name and wraps it in a data attribute to
 * spread on an element.
 */
import './cursor-attributes.css';

export interface CursorState {
  dragging?: boolean;
  overDraggable?: boolean;
  /** A tool waits for a point on the chart. */
  toolArmed?: boolean;
  overTarget?: boolean;
}

export type CursorName = 'grabbing' | 'grab' | 'crosshair' | 'pointer' | 'default';

/**
 * The first match wins: a drag with a tool armed still gives 'grabbing'.
 */
export function cursorFor(state: CursorState): CursorName {
  if (state.dragging) return 'grabbing';
  if (state.overDraggable) return 'grab';
  if (state.toolArmed) return 'crosshair';
  return state.overTarget ? 'pointer' : 'default';
}

export const cursorAttributes = (state: CursorState) => ({ 'data-mirl-cursor': cursorFor(state) });
