/*
 * Shows one charted object as a list item: its heads, its rows of values, and the parts that only
 * some objects have, such as a light, sectors or the clearance under a span. The section decides
 * which of these appear, by having them or not. Units and the tide come from `around`, which the
 * card shares among its items.
 */
import { type DistanceUnits, formatDepth } from '../../../lib/units.ts';
import { rhythmDisclosureMessage } from '../../../portrayal/aids/rhythm-disclosure.ts';
import { Icon } from '../../ui/icons/Icon.tsx';
import { AirGapBlock, type AirGapSurroundings } from '../air-gap/AirGapBlock.tsx';
import type { InspectLight, InspectSection, InspectSectorRow } from '../inspect-sections.ts';
import { INSPECT_WORDS as WORDS } from '../inspect-words.ts';
import { LightRhythmBar } from '../rhythm/LightRhythmBar.tsx';
import { lampColour } from '../rhythm/rhythm-bar.ts';
import { lightNotationFor, sectorRowText } from './card-words.ts';
import styles from './InspectCard.module.css';

/**
 * This code gets the bell icon, and any other sound signal the general one.
 */
const BELL = 7;

/** One charted object on the card. */
export function InspectSectionItem({
  section,
  around,
}: {
  section: InspectSection;
  around: AirGapSurroundings;
}) {
  // Among the rows below, a number is taken as a depth in metres and converted, so 2 reads 6.6 ft
  // in imperial units. Any other quantity has to arrive as finished text. Labels serve as keys and
  // must differ within a section.
  const { type, objectClass, title, rows, soundSignal, light, sectors, airGap } = section;
  const { units } = around;
  return (
    <li className={styles.item} data-kind={section.kind} data-class={objectClass}>
      <ItemHead type={type} objectClass={objectClass} />
      {title && <h4>{title}</h4>}
      {soundSignal && (
        <p className={styles.signal}>
          <Icon name={soundSignal.code === BELL ? 'zavo-fog-bell' : 'zavo-fog-signal'} size={18} />
          {WORDS.soundSignal}
        </p>
      )}
      {section.lacksNote && <p className={styles.caveat}>{WORDS.unservedNote}</p>}
      {light && <InspectLightRhythm light={light} units={units} />}
      <dl className={styles.rows}>
        {rows.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{typeof value === 'number' ? formatDepth(value, units) : value}</dd>
          </div>
        ))}
      </dl>
      {sectors && <SectorList sectors={sectors} />}
      {airGap && <AirGapBlock terms={airGap} isCable={section.kind === 'cable'} around={around} />}
    </li>
  );
}

/**
 * Shared with the marinas on the card, which are not chart sections but carry the same head.
 */
export const ItemHead = ({ type, objectClass }: { type: string; objectClass: string }) => (
  <p className={styles.itemHead}>
    <span>{type}</span>
    <span className={styles.class}>{objectClass}</span>
  </p>
);

/**
 * A light whose rhythm can be animated gets the bar, with a dash where there is no notation.
 * Otherwise the notation stands alone, followed by the reason there is no bar, if one is given.
 */
function InspectLightRhythm({ light, units }: { light: InspectLight; units: DistanceUnits }) {
  const { rhythm, colours } = light;
  const notation = lightNotationFor(light, units);
  if (rhythm.kind === 'animated') {
    return (
      <LightRhythmBar phases={rhythm.phases} characteristic={notation ?? '—'} colours={colours} />
    );
  }
  const why = rhythmDisclosureMessage(rhythm);
  return (
    <>
      {notation && <strong>{notation}</strong>}
      {why && <p className={styles.caveat}>{why}</p>}
    </>
  );
}

/**
 * The words of a sector are also its key, so they have to differ within one light. Without a lamp
 * no colour is set, and the swatch keeps what the stylesheet gives it.
 */
const SectorList = ({ sectors }: { sectors: readonly InspectSectorRow[] }) => (
  <section className={styles.sectors}>
    <h5>{WORDS.sectors}</h5>
    <ul>
      {sectors.map((sector) => (
        <li key={sectorRowText(sector)}>
          <span
            className={styles.swatch}
            style={{ background: sector.lamp ? lampColour(sector.lamp) : undefined }}
          />
          {sectorRowText(sector)}
        </li>
      ))}
    </ul>
    <p className={styles.caveat}>{WORDS.sectorNote}</p>
  </section>
);
