import type { ReactNode } from 'react';
import { timeZoneAt } from '../../lib/clock-time.ts';
import styles from './TidePanel.module.css';
import { nextHighAndLow, type TideExtreme } from './tide-extremes.ts';
import {
  formatStationDistance,
  formatTideHeight,
  formatTideMoment,
  type TideUnit,
} from './tide-formats.ts';
import type { TideReading } from './tide-reading.ts';
import type { TideDirection, TideSample } from './tide-sample.ts';
import { proximityWords, TIDE_STATE_SENTENCES, TIDE_WORDS, tideStatusLine } from './tide-words.ts';

const ARROWS: Readonly<Record<TideDirection, string>> = {
  Rising: '↑',
  Falling: '↓',
  Turning: '↕',
};

/** The tide in full: where it is predicted, how it stands, what comes next, and what it isn't. */
export function TidePanel({
  reading,
  upcoming,
  unit,
  children,
}: {
  reading: TideReading;
  /** High and low waters from which the next ones are told. */
  upcoming: readonly TideExtreme[] | null;
  unit: TideUnit;
  children?: ReactNode;
}) {
  const { state, bundle, proximity, sample } = reading;
  const station = bundle?.station.name ?? null;
  const away = formatStationDistance(
    bundle?.distM ?? Number.NaN,
    unit === 'FT' ? 'imperial' : 'metric',
  );
  const caveat = proximityWords(proximity)?.banner;
  const status = tideStatusLine(state, station);
  return (
    <section className={styles.panel} aria-label={TIDE_WORDS.panel}>
      <h2 className={styles.heading}>{TIDE_WORDS.heading}</h2>
      {station !== null && (
        <p className={styles.station}>
          <strong>{station}</strong>
          {away !== null && <span>{TIDE_WORDS.fromMiddle(away)}</span>}
        </p>
      )}
      {caveat && (
        <p role="note" className={styles.caveat}>
          {caveat}
        </p>
      )}
      {status && <p>{status}</p>}
      {sample && <Reading sample={sample} unit={unit} />}
      {sample && upcoming && <Upcoming extremes={upcoming} after={sample.time} unit={unit} />}
      {children}
      <footer className={styles.notes}>
        <p>{TIDE_WORDS.predictionNote}</p>
        <p>{TIDE_WORDS.datumNote}</p>
        <p>{TIDE_WORDS.currentNote}</p>
        <p>{TIDE_WORDS.keelNote}</p>
        {bundle?.attribution && <p>{bundle.attribution}</p>}
      </footer>
    </section>
  );
}

const Reading = ({ sample, unit }: { sample: TideSample; unit: TideUnit }) => (
  <div className={styles.reading}>
    <p>
      <strong className={styles.height}>{formatTideHeight(sample.heightMeters, unit)}</strong>{' '}
      <span>{TIDE_WORDS.aboveDatum}</span>
    </p>
    <p>
      <strong>{sample.state}</strong> <span aria-hidden="true">{ARROWS[sample.direction]}</span>{' '}
      {sample.direction} — {TIDE_STATE_SENTENCES[sample.state]}
    </p>
  </div>
);

function Upcoming({
  extremes,
  after,
  unit,
}: {
  extremes: readonly TideExtreme[];
  after: number;
  unit: TideUnit;
}) {
  const next = nextHighAndLow(extremes, after);
  return (
    <div>
      <h3 className={styles.heading}>
        {TIDE_WORDS.nextExtremes} <span>{TIDE_WORDS.zone(timeZoneAt(after))}</span>
      </h3>
      <ul className={styles.upcoming}>
        {(['high', 'low'] as const).map((kind) => {
          const extreme = next[kind];
          return (
            <li key={kind}>
              {extreme ? (
                <>
                  <strong>{kind.toUpperCase()}</strong>{' '}
                  <span>{formatTideMoment(extreme.time, after)}</span>{' '}
                  <span>{formatTideHeight(extreme.heightMeters, unit)}</span>
                </>
              ) : (
                <span className={styles.none}>{TIDE_WORDS.noFurther(kind)}</span>
              )}
            </li>
          );
        })}
      </ul>
    </div>
  );
}
