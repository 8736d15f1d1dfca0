import { EarthGlyph, MapGlyph } from '../canvas-glyphs.tsx';
import { type MapProjection, useProjection } from '../use-projection.ts';
import styles from './ProjectionToggle.module.css';

const CHOICES: readonly { projection: MapProjection; name: string; Glyph: typeof EarthGlyph }[] = [
  { projection: 'globe', name: 'Globe', Glyph: EarthGlyph },
  { projection: 'mercator', name: 'Mercator', Glyph: MapGlyph },
];

export function ProjectionToggle() {
  const { projection: current, setProjection } = useProjection();
  return (
    <div className={styles.toggle}>
      {CHOICES.map(({ projection, name, Glyph }) => (
        <button
          key={projection}
          type="button"
          title={name}
          aria-label={name}
          aria-pressed={projection === current}
          onClick={() => setProjection(projection)}
        >
          <Glyph />
        </button>
      ))}
    </div>
  );
}
