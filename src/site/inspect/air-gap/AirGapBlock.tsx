/*
 * Shows the air gap under a span as a drawn card and as one spoken text. Each render passes the
 * surroundings, the span's terms and the current time to computeAirGap, and the outcome's kind
 * picks a waiting line, a refusal or the figure with its rows. The request to verify by eye stands
 * under all three outcomes.
 */
import type { DistanceUnits } from '../../../lib/units.ts';
import { AIR_DRAFT_RANGE_M } from '../../boats/boat.ts';
import type { TideReading } from '../../tides/tide-reading.ts';
import { useNow } from '../../ui/use-now.ts';
import type { AirGapTerms } from '../inspect-sections.ts';
import styles from './AirGapBlock.module.css';
import { type AirGap, computeAirGap, type WaterToStation } from './air-gap.ts';
import {
  AIR_GAP_WORDS,
  airGapLines,
  airGapRefusalText,
  airGapSpokenSummary,
} from './air-gap-words.ts';

/**
 * The tide sample's age is judged against this clock, so it has to move on for a sample that is no
 * longer renewed to turn into a refusal.
 */
const CLOCK_MS = 30_000;

export interface AirGapSurroundings {
  chartSource: string | null;
  tide: TideReading;
  water: WaterToStation;
  /** The boat's air draft; null when it isn't known. */
  airDraftMetres: number | null;
  units: DistanceUnits;
}

/** How much room there is under a span now, or why that can't be said. */
export function AirGapBlock({
  terms,
  isCable,
  around,
}: {
  terms: AirGapTerms;
  isCable: boolean;
  around: AirGapSurroundings;
}) {
  const now = useNow(CLOCK_MS);
  const { units } = around;
  const airDraft = clampAirDraft(around.airDraftMetres);
  const { otherSpansLower } = terms;
  // The air draft takes no part in this sum. It enters later, when the outcome is put into words.
  const outcome = computeAirGap({ ...around, ...terms }, now);
  const spoken = airGapSpokenSummary(outcome, { isCable, otherSpansLower, airDraft, units });
  // The drawn card is hidden from screen readers and the group's label speaks for it, so wording
  // added to one has to be added to the other as well.
  return (
    // biome-ignore lint/a11y/useSemanticElements: nothing here is filled in
    <div role="group" aria-label={spoken}>
      <div className={styles.block} aria-hidden="true" data-state={outcome.kind}>
        <p className={styles.eyebrow}>{AIR_GAP_WORDS.eyebrow}</p>
        {outcome.kind === 'resolving' && <p>{AIR_GAP_WORDS.resolving}</p>}
        {outcome.kind === 'refused' && (
          <p className={styles.refusal}>{airGapRefusalText(outcome.refusal)}</p>
        )}
        {outcome.kind === 'computed' && (
          <AirGapFigure airGap={outcome.airGap} airDraft={airDraft} units={units} />
        )}
        {outcome.kind === 'computed' && otherSpansLower && (
          <p className={styles.caution}>{AIR_GAP_WORDS.otherSpansLower}</p>
        )}
        {isCable && <p className={styles.caution}>{AIR_GAP_WORDS.liveCable}</p>}
        <p className={styles.verify}>
          <strong>{AIR_GAP_WORDS.verifyHeading}</strong> {AIR_GAP_WORDS.verifyBody}
        </p>
      </div>
    </div>
  );
}

function AirGapFigure({
  airGap,
  airDraft,
  units,
}: {
  airGap: AirGap;
  airDraft: number | null;
  units: DistanceUnits;
}) {
  const { figure, band, rows } = airGapLines(airGap, airDraft, units);
  return (
    <>
      <p className={styles.figure}>
        {figure} <small>{band}</small>
      </p>
      <dl className={styles.rows}>
        {rows.map(({ label, value, isCaution }) => (
          <div key={label} data-caution={isCaution}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {airDraft !== null && <p className={styles.help}>{AIR_GAP_WORDS.airDraftHelp}</p>}
    </>
  );
}

/**
 * An unknown draft stays null, which leaves out the comparison rows, and NaN or an infinity counts
 * as unknown too. Other values move to the nearer end of the range.
 */
function clampAirDraft(metres: number | null): number | null {
  if (metres === null || !Number.isFinite(metres)) return null;
  return Math.min(AIR_DRAFT_RANGE_M.max, Math.max(AIR_DRAFT_RANGE_M.min, metres));
}
