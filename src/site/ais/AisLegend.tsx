import { AIS_CATEGORIES } from '../../instruments/ais/vessel-category.ts';
import styles from './AisLegend.module.css';
import { AIS_LEGEND_WORDS as WORDS } from './ais-words.ts';
import { AIS_CATEGORY_WORDS } from './report-words.ts';
import { AisDistressGlyph, AisVesselGlyph } from './vessels/AisGlyphs.tsx';

/** What the colours and shapes of the marks mean. */
export const AisLegend = () => (
  <div className={styles.legend}>
    <div className={styles.standard}>
      <h3>{WORDS.title}</h3>
      <ul className={styles.categories}>
        {AIS_CATEGORIES.map((category) => (
          <li key={category}>
            <AisVesselGlyph form="craft" category={category} />
            {AIS_CATEGORY_WORDS[category]}
          </li>
        ))}
      </ul>
    </div>
    <p className={styles.redNight}>{WORDS.redNight}</p>
    <p>{WORDS.marks}</p>
    <p className={styles.distress}>
      <AisDistressGlyph mode="active" />
      {WORDS.distress}
    </p>
  </div>
);
