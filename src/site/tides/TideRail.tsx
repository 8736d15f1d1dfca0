import { useId, useMemo, useState } from 'react';
import { useReportActivity } from '../chart-frame/feature-reports.ts';
import { usePressing } from '../chart-frame/pressing-matters.ts';
import { RailPart } from '../chart-frame/RailPart.tsx';
import type { RailClaim } from '../chart-frame/rail-room.ts';
import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { classes } from '../ui/classes.ts';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { useMediaQuery } from '../ui/use-media-query.ts';
import { useNow } from '../ui/use-now.ts';
import { TideCurve } from './TideCurve.tsx';
import { TidePanel } from './TidePanel.tsx';
import styles from './TideRail.module.css';
import { TideStationMarker } from './TideStationMarker.tsx';
import { withoutRipples } from './tide-extremes.ts';
import { formatTideHeight, type TideUnit } from './tide-formats.ts';
import { sampleTideCurve, type TideBasis, tideExtremesBetween } from './tide-sample.ts';
import { spokenTide, TIDE_WORDS } from './tide-words.ts';
import { TIDE_SAMPLE_INTERVAL_MS, useTide } from './use-tide.ts';

const HOUR_MS = 3_600_000;
const BEFORE_MS = 6 * HOUR_MS;
const AFTER_MS = 18 * HOUR_MS;
/** Where the tide turns once a day, the next high or low water may be this far away. */
const NEXT_MS = 30 * HOUR_MS;
const CURVE_STEP_SECONDS = 600;

const CHIP: RailClaim = [{ rank: 'reading', least: 44 }];
const OPEN: RailClaim = [...CHIP, { rank: 'opened', least: 164 }];

/** The tide at the chart's edge: how it stands now, and on demand all the rest. */
export function TideRail({
  lat,
  lon,
  unit,
  enabled,
}: {
  lat: number | null;
  lon: number | null;
  unit: TideUnit;
  enabled: boolean;
}) {
  const reading = useTide(lat, lon, enabled);
  const { state, bundle, basis, sample, noDataReason } = reading;
  useReportActivity('tide', enabled && lat !== null && lon !== null ? state : 'idle');
  const [isOpen, setOpen] = useState(false);
  const panelId = useId();
  useEscapeHandler(enabled && isOpen, () => setOpen(false));
  usePressing(enabled && isOpen);
  if (!enabled) return null;
  return (
    <RailPart steps={isOpen ? OPEN : CHIP}>
      {(granted) => (
        <div className={styles.rail} {...(granted < 2 && nightWatchAttribute('tideRail'))}>
          {granted > 1 && (
            <div id={panelId} className={classes(styles.plate, 'mirl-chrome-interactive')}>
              {basis ? (
                <PredictedTide reading={reading} basis={basis} unit={unit} />
              ) : (
                <TidePanel reading={reading} upcoming={null} unit={unit}>
                  {noDataReason && <p>{TIDE_WORDS.missing(noDataReason)}</p>}
                </TidePanel>
              )}
            </div>
          )}
          <button
            type="button"
            className={classes(styles.chip, 'mirl-chrome-interactive mirl-focus')}
            aria-label={spokenTide(reading, unit)}
            aria-expanded={granted > 1}
            aria-controls={granted > 1 ? panelId : undefined}
            data-testid="chart.tide"
            onClick={() => setOpen(!isOpen)}
          >
            <TideStationMarker name={bundle?.station.name ?? TIDE_WORDS.nearest} />
            {sample ? (
              <>
                <strong>{formatTideHeight(sample.heightMeters, unit)}</strong> {sample.state}
              </>
            ) : (
              TIDE_WORDS.chip
            )}
            <span aria-hidden="true">{isOpen ? '‹' : '›'}</span>
          </button>
        </div>
      )}
    </RailPart>
  );
}

/** The panel of a station whose tide is known, with the curve of the hours around now. */
function PredictedTide({
  reading,
  basis,
  unit,
}: {
  reading: Parameters<typeof TidePanel>[0]['reading'];
  basis: TideBasis;
  unit: TideUnit;
}) {
  const now = useNow(TIDE_SAMPLE_INTERVAL_MS);
  const start = useHourlyStart(now);
  const end = start + BEFORE_MS + AFTER_MS;
  const points = useMemo(
    () => sampleTideCurve(basis, start, end, CURVE_STEP_SECONDS),
    [basis, start, end],
  );
  const upcoming = useMemo(
    () => withoutRipples(tideExtremesBetween(basis, start, start + BEFORE_MS + NEXT_MS)),
    [basis, start],
  );
  const extremes = useMemo(() => upcoming.filter(({ time }) => time <= end), [upcoming, end]);
  const isNarrow = useMediaQuery('(max-width: 30rem)');
  return (
    <TidePanel reading={reading} upcoming={upcoming} unit={unit}>
      {points.length > 1 ? (
        <TideCurve
          points={points}
          extremes={extremes}
          start={start}
          end={end}
          now={now}
          unit={unit}
          {...(isNarrow && { width: 260, height: 200 })}
        />
      ) : (
        <p>{TIDE_WORDS.noCurve}</p>
      )}
    </TidePanel>
  );
}

/** Six hours before now, on a step of the curve; it moves on by whole hours and doesn't creep. */
function useHourlyStart(now: number): number {
  const [openedAt] = useState(now - (now % (CURVE_STEP_SECONDS * 1000)));
  return openedAt - BEFORE_MS + Math.floor((now - openedAt) / HOUR_MS) * HOUR_MS;
}
