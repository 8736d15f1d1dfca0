/*
 * Draws every ramp as a figure with its name and a strip of coloured spans; swatch labels serve as
 * keys, so they must differ within a ramp.
 */
import styles from './PaletteRamps.module.css';
import { PALETTE_RAMPS } from './palette-ramps.ts';

export const PaletteRamps = () => (
  <div className={styles.ramps}>
    {PALETTE_RAMPS.map(({ id, label, swatches }) => (
      <figure key={id}>
        <h4>{label}</h4>
        <div className={styles.strip}>
          {swatches.map((swatch) => (
            <span
              key={swatch.label}
              title={`${swatch.label} — ${swatch.colour}`}
              style={{ background: swatch.colour }}
            />
          ))}
        </div>
        <figcaption>Land, then shallow to deep</figcaption>
      </figure>
    ))}
  </div>
);
