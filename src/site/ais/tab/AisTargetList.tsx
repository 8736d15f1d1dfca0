import { type RefCallback, useCallback, useState } from 'react';
import { isPlaced } from '../../../instruments/ais/ais-target.ts';
import { aisCategoryOf } from '../../../instruments/ais/vessel-category.ts';
import type { DistanceUnits } from '../../../lib/units.ts';
import { useAis } from '../ais-context.tsx';
import { aisCogText, aisSogText } from '../ais-formats.ts';
import {
  AIS_CARD_WORDS,
  AIS_NOTES,
  aisAgeLine,
  aisTargetTitle,
  encounterTexts,
  AIS_TAB_WORDS as WORDS,
} from '../ais-words.ts';
import type { AisAlert } from '../alarms/alerts.ts';
import type { AisRow } from '../alarms/watch.ts';
import { AisDistressGlyph, AisVesselGlyph } from '../vessels/AisGlyphs.tsx';
import { aisFormOf } from '../vessels/ais-mark.ts';
import styles from './AisTab.module.css';

/** Every vessel, the one that matters most first. */
export function AisTargetList({
  rows,
  alerts,
  units,
}: {
  rows: readonly AisRow[];
  alerts: readonly AisAlert[];
  units: DistanceUnits;
}) {
  const { selection, select } = useAis();
  const [count, end] = useGrowingCount();
  if (rows.length === 0) return <p>{WORDS.empty}</p>;
  const alerted = new Set(alerts.map((alert) => alert.kind !== 'watchLost' && alert.mmsi));
  return (
    <ol className={styles.targets}>
      {rows.slice(0, count).map((row) => {
        const { mmsi } = row.target;
        const isSelected = selection.vessel === mmsi;
        return (
          <li key={mmsi}>
            <button
              type="button"
              className={styles.row}
              aria-pressed={isSelected}
              data-mmsi={mmsi}
              data-category={aisCategoryOf(row.target.shipType)}
              data-motion={row.encounter?.motion}
              data-meets-alarm={row.meetsAlarm}
              data-alerted={alerted.has(mmsi)}
              data-distress={row.distress}
              data-stale={row.target.staleness === 'stale'}
              onClick={() => select({ vessel: isSelected ? null : mmsi })}
            >
              <RowFace row={row} units={units} />
            </button>
          </li>
        );
      })}
      {rows.length > count && <li ref={end} />}
    </ol>
  );
}

const ROWS_AT_ONCE = 40;

/** A full harbour has hundreds of rows that change every second: more come as the user gets there. */
function useGrowingCount(): [count: number, end: RefCallback<Element>] {
  const [count, setCount] = useState(ROWS_AT_ONCE);
  const end = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting))
        setCount((before) => before + ROWS_AT_ONCE);
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [count, end];
}

function RowFace({ row, units }: { row: AisRow; units: DistanceUnits }) {
  const { target, distress } = row;
  const { cpa, tcpa, range, bearing } = encounterTexts(row, units);
  const details = [
    ['RNG', range],
    ['BRG', bearing],
    ['SOG', aisSogText(target.sogKnots)],
    ['COG', aisCogText(target.cogDegreesTrue)],
  ];
  return (
    <>
      {distress === 'active' ? (
        <AisDistressGlyph mode="active" />
      ) : (
        <AisVesselGlyph
          form={aisFormOf(target.vesselClass)}
          category={aisCategoryOf(target.shipType)}
        />
      )}
      <span className={styles.name}>{aisTargetTitle(target)}</span>
      <span className={styles.cell}>
        <small>CPA</small> <b>{cpa}</b>
      </span>
      <span className={styles.cell}>
        <small>TCPA</small> <b>{tcpa}</b>
      </span>
      <span className={styles.detail}>
        {details.map(([label, text]) => (
          <span key={label}>
            <small>{label}</small> {text}
          </span>
        ))}
        {!isPlaced(target) && <span>{AIS_CARD_WORDS.noPosition}</span>}
        <span className={styles.age}>{aisAgeLine(target)}</span>
        {distress && (
          <span>{distress === 'test' ? AIS_NOTES.distressTest : AIS_NOTES.distress}</span>
        )}
      </span>
    </>
  );
}
