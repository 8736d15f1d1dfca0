import type { CSSProperties } from 'react';
import { usePinnedElement } from '../../map/overlays/use-pinned-element.ts';
import { useChartScreen } from '../chart-screen.ts';
import './context-menu.css';
import { DROP_MARK_MS, type ShownDrop } from './use-chart-context-menu.tsx';

/** Shows for a moment where a waypoint was dropped. */
export function DropMark({ drop, announcement }: { drop: ShownDrop | null; announcement: string }) {
  return (
    <>
      {drop && <Ring key={drop.key} drop={drop} />}
      <p className="mirl-hidden" role="status">
        {announcement}
      </p>
    </>
  );
}

function Ring({ drop: { lat, lon, ok, text } }: { drop: ShownDrop }) {
  const { map } = useChartScreen();
  const ring = usePinnedElement<HTMLDivElement>(map, lat, lon);
  return (
    <div
      ref={ring}
      className="mirl-drop-mark"
      data-ok={ok}
      aria-hidden="true"
      style={{ '--mirl-drop-mark-duration': `${DROP_MARK_MS}ms` } as CSSProperties}
    >
      <span>{text}</span>
    </div>
  );
}
