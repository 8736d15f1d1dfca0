import type { CSSProperties } from 'react';
import { CHART_MENU_WORDS } from './chart-menu-words.ts';
import './context-menu.css';
import { DROP_MARK_MS, type ShownDrop } from './use-chart-context-menu.tsx';

/** Shows for a moment where a waypoint was dropped. */
export function DropMark({ drop, announcement }: { drop: ShownDrop | null; announcement: string }) {
  return (
    <>
      {drop && (
        <div
          key={drop.key}
          className="mirl-drop-mark"
          data-ok={drop.ok}
          aria-hidden="true"
          style={
            {
              left: drop.at.x,
              top: drop.at.y,
              '--mirl-drop-mark-duration': `${DROP_MARK_MS}ms`,
            } as CSSProperties
          }
        >
          <span>{drop.ok ? drop.position : CHART_MENU_WORDS.notSavedMark(drop.position)}</span>
        </div>
      )}
      <p className="mirl-hidden" role="status">
        {announcement}
      </p>
    </>
  );
}
