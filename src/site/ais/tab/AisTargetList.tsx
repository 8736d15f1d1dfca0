import type { DistanceUnits } from '../../units.ts';
import type { AisAlert } from '../../veverer/ais/alerts.ts';
import { aisCategoryOf } from '../../veverer/ais/vessel-category.ts';
import type { AisRow } from '../../veverer/ais/watch.ts';
import { useAis } from '../ais-context.tsx';
import { aisCogText, aisSogText } from '../ais-formats.ts';
import {
  AIS_NOTES,
  aisAgeLine,
  aisTargetTitle,
  encounterTexts,
  AIS_TAB_WORDS as WORDS,
} from '../ais-words.ts';
import { AisDistressGlyph, AisVesselGlyph } from '../marks/AisGlyphs.tsx';
import { aisFormOf } from '../marks/ais-mark.ts';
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
  if (rows.length === 0) return <p>{WORDS.empty}</p>;
  const alerted = new Set(alerts.map((alert) => alert.kind !== 'watchLost' && alert.mmsi));
  return (
    <ol className={styles.targets}>
      {rows.map((row) => {
        const { mmsi } = row.target;
        const isSelected = selection.vessel === mmsi;
        return (
          <li key={mmsi}>
            <button
              type="button"
              className={styles.row}
              aria-pressed={isSelected}
              data-mmsi={mmsi}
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
    </ol>
  );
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
        <span className={styles.age}>{aisAgeLine(target)}</span>
        {distress && (
          <span>{distress === 'test' ? AIS_NOTES.distressTest : AIS_NOTES.distress}</span>
        )}
      </span>
    </>
  );
}
