import type { Map as RendererMap } from 'maplibre-gl';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import './chrome-controls.css';
import {
  bearingText,
  draggedBearing,
  keyedBearing,
  TAPE_TICKS,
  TAPE_WIDTH_PX,
  tapeOffset,
  wheeledBearing,
  wholeDegrees,
} from './heading-tape.ts';
import { useMapStance } from './OrientationButton.tsx';

/** Shows and turns the direction in which a tilted chart looks. */
export function HeadingTape({ map }: { map: RendererMap | null }) {
  return map && <Tape map={map} />;
}

function Tape({ map }: { map: RendererMap }) {
  const { bearing } = useMapStance(map);
  const tape = useRef<HTMLDivElement>(null);
  const [drag, setDrag] = useState<{ pointerId: number; x: number; bearing: number } | null>(null);

  useEffect(() => {
    const onWheel = (event: WheelEvent) => {
      const next = wheeledBearing(map.getBearing(), event);
      if (next === null) return;
      event.preventDefault();
      turn(map, next, event);
    };
    const container = map.getContainer();
    const own = tape.current && !container.contains(tape.current) ? [tape.current] : [];
    const targets = [container, ...own];
    for (const target of targets) target.addEventListener('wheel', onWheel, { passive: false });
    return () => {
      for (const target of targets) target.removeEventListener('wheel', onWheel);
    };
  }, [map]);

  const isDrag = (event: PointerEvent) => drag?.pointerId === event.pointerId;
  const endDrag = (event: PointerEvent) => isDrag(event) && setDrag(null);
  return (
    <div
      ref={tape}
      className="mirl-heading mirl-chrome-interactive mirl-focus"
      data-testid="chart.heading"
      data-dragging={drag !== null || undefined}
      role="slider"
      tabIndex={0}
      aria-label="Direction of view"
      aria-description="Drag the tape, scroll sideways, or use the arrow keys to turn the view"
      aria-valuemin={0}
      aria-valuemax={359}
      aria-valuenow={wholeDegrees(bearing)}
      aria-valuetext={`${bearingText(bearing)} true`}
      onKeyDown={(event) => {
        const next = keyedBearing(map.getBearing(), event.key, event.shiftKey);
        if (next === null) return;
        event.preventDefault();
        turn(map, next, event.nativeEvent);
      }}
      onPointerDown={(event) => {
        if (event.pointerType === 'mouse' && event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        setDrag({ pointerId: event.pointerId, x: event.clientX, bearing: map.getBearing() });
      }}
      onPointerMove={(event) => {
        if (!drag || !isDrag(event)) return;
        turn(map, draggedBearing(drag.bearing, event.clientX - drag.x), event.nativeEvent);
      }}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
    >
      <div className="mirl-heading-readout" aria-hidden="true">
        <span>VIEW</span> {bearingText(bearing)}
      </div>
      <svg
        className="mirl-heading-tape"
        aria-hidden="true"
        width={TAPE_WIDTH_PX}
        height="32"
        style={{ translate: `${tapeOffset(bearing)}px` }}
      >
        {TAPE_TICKS.map(({ degree, x, label }) => (
          <g key={degree} transform={`translate(${x})`}>
            <path d={label ? 'M0 0v10' : 'M0 0v6'} />
            {label && <text y="24">{label}</text>}
          </g>
        ))}
      </svg>
      <span className="mirl-heading-lubber" aria-hidden="true" />
    </div>
  );
}

/** With the event that caused it, the map takes the turn for the user's own. */
function turn(map: RendererMap, bearing: number, originalEvent: Event): void {
  try {
    map.setBearing(bearing, { originalEvent });
  } catch {
    // The map is being removed and can't be turned any more.
  }
}
