import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { mapSize } from '../../../../lib/map/screen-view.ts';
import type { DistanceUnits } from '../../../../lib/units.ts';
import { PREFERENCES } from '../../../preferences/table.ts';
import { usePreference } from '../../../preferences/use-preference.ts';
import { classes } from '../../../ui/classes.ts';
import { LoaderGlyph } from '../canvas-glyphs.tsx';
import styles from './ScaleBar.module.css';
import { pickScaleLength, type ScaleLength, scaleSegments } from './scale-length.ts';

interface ScaleBarProps {
  map: RendererMap;
  /** Without units the bar shows and changes those of the device. */
  units?: DistanceUnits;
  onUnitsChange?(units: DistanceUnits): void;
}

const CONVERTING_MS = 450;
const WIDE_LAYOUT = '(min-width: 768px)';

export function ScaleBar({ map, units: given, onUnitsChange }: ScaleBarProps) {
  const [own, setOwn] = usePreference(PREFERENCES.distanceUnits);
  const [isConverting, setConverting] = useState(false);
  const units = given ?? own;
  const isWide = useWideLayout();
  const measured = useScaleMeasurement(map, units, isWide);
  useEffect(() => {
    if (!isConverting) return;
    const timer = setTimeout(() => setConverting(false), CONVERTING_MS);
    return () => clearTimeout(timer);
  }, [isConverting]);

  if (!measured) return null;
  const { length, pixels } = measured;
  const other = units === 'metric' ? 'imperial' : 'metric';
  const switchUnits = () => {
    setConverting(true);
    if (!given) setOwn(other);
    onUnitsChange?.(other);
  };
  return (
    <div className={styles.scale}>
      <div className={styles.measure}>
        <div className={classes(styles.labels, !isWide && styles.alone)}>
          {isWide && <span>0</span>}
          <span>{length.label}</span>
        </div>
        <div className={styles.bar} style={{ width: Math.round(pixels) }}>
          {Array.from({ length: isWide ? scaleSegments(length) : 1 }, (_, part) => (
            <span key={part.toString()} />
          ))}
        </div>
      </div>
      <button
        type="button"
        className={styles.units}
        title={isConverting ? 'Converting…' : `Switch to ${other}`}
        aria-label={`Switch units to ${other}`}
        aria-busy={isConverting}
        disabled={isConverting}
        onClick={switchUnits}
      >
        {isConverting && <LoaderGlyph size={12} />}
        {units}
      </button>
    </div>
  );
}

function useWideLayout(): boolean {
  return useSyncExternalStore(
    (listener) => {
      const query = matchMedia(WIDE_LAYOUT);
      query.addEventListener('change', listener);
      return () => query.removeEventListener('change', listener);
    },
    () => matchMedia(WIDE_LAYOUT).matches,
  );
}

function useScaleMeasurement(map: RendererMap, units: DistanceUnits, isWide: boolean) {
  const [measured, setMeasured] = useState<{ length: ScaleLength; pixels: number } | null>(null);
  useEffect(() => {
    const measure = () => {
      const width = mapSize(map).width;
      if (width === 0) return;
      const target = isWide ? between(220, width * 0.22, 360) : between(64, width * 0.12, 160);
      const centre = map.getCenter();
      const { x, y } = map.project(centre);
      const distance = centre.distanceTo(map.unproject([x + target, y]));
      if (!Number.isFinite(distance) || distance <= 0) return;
      const length = pickScaleLength(distance, units);
      setMeasured({ length, pixels: (length.meters / distance) * target });
    };
    measure();
    map.on('move', measure);
    map.on('resize', measure);
    return () => {
      map.off('move', measure);
      map.off('resize', measure);
    };
  }, [map, units, isWide]);
  return measured;
}

const between = (least: number, value: number, most: number): number =>
  Math.min(most, Math.max(least, value));
