import type { Map as RendererMap } from 'maplibre-gl';
import { type KeyboardEvent, useEffect, useState } from 'react';
import { formatPositionText } from '../../../instruments/position-fix/position-formats.ts';
import { normalizeLongitude, type Position } from '../../../lib/geodesy.ts';
import styles from './MarkLayer.module.css';
import { MARK_LAYER_WORDS as WORDS } from './mark-layer-words.ts';
import { nudgedPlace } from './nudge.ts';
import { usePinnedElement } from './use-pinned-element.ts';

/** Says where a new mark would stand, for those who place it by keys. */
export function Crosshair({
  map,
  announce,
  onDrop,
}: {
  map: RendererMap;
  announce(sentence: string): void;
  onDrop(at: Position): void;
}) {
  const [at, setAt] = useState(() => {
    const { lat, lng } = map.getCenter();
    return { latitude: lat, longitude: normalizeLongitude(lng) };
  });
  const place = usePinnedElement<HTMLButtonElement>(map, at.latitude, at.longitude);
  useEffect(() => place.current?.focus({ preventScroll: true }), [place]);
  useEffect(
    () => announce(WORDS.crosshairAt(formatPositionText(at.latitude, at.longitude))),
    [at, announce],
  );
  const move = (event: KeyboardEvent) => {
    const next = nudgedPlace(map, at, event);
    if (!next) return;
    event.preventDefault();
    event.stopPropagation();
    setAt(next);
  };
  return (
    <button
      ref={place}
      type="button"
      className={styles.crosshair}
      aria-label={WORDS.crosshair}
      onKeyDown={move}
      onClick={(event) => {
        event.stopPropagation();
        onDrop(at);
      }}
    >
      <svg viewBox="0 0 44 44" aria-hidden="true">
        <path className={styles.halo} d={CROSS} />
        <path d={CROSS} />
      </svg>
    </button>
  );
}

const CROSS = 'M11 22a11 11 0 1 0 22 0a11 11 0 1 0 -22 0M22 3V17M22 27V41M3 22H17M27 22H41';
