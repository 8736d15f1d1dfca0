import type { ConditionsObservation } from '../backend/transports/observation.ts';
import {
  CONDITIONS_WORDS,
  conditionsFailureCopy,
  rangeWords,
  readingText,
  weatherFieldLabel,
  weatherFieldLabels,
} from './conditions-words.ts';
import type { MarineWeather } from './marine-weather.ts';
import { AgeLine, Eyebrow, WeatherNotice, WeatherSection } from './WeatherSection.tsx';
import styles from './weather.module.css';
import { observedLine } from './weather-times.ts';

export function ConditionsSection({ conditions }: { conditions: MarineWeather['conditions'] }) {
  const { status, failure, observation, ageMs, stale, degraded } = conditions;
  const isLoading = status === 'loading';
  return (
    <WeatherSection heading={CONDITIONS_WORDS.heading} note={CONDITIONS_WORDS.note}>
      {status === 'failed' && <WeatherNotice {...conditionsFailureCopy(failure)} />}
      {(isLoading || observation) && (
        <AgeLine loading={isLoading ? CONDITIONS_WORDS.loading : null} stale={stale}>
          {observedLine(ageMs)}
        </AgeLine>
      )}
      {observation && (
        <>
          {stale && (
            <p className={styles.note}>
              {ageMs === null ? CONDITIONS_WORDS.noTime : CONDITIONS_WORDS.stale}
            </p>
          )}
          {degraded && <p className={styles.note}>{CONDITIONS_WORDS.degraded}</p>}
          <Observation observation={observation} />
        </>
      )}
    </WeatherSection>
  );
}

function Observation({ observation }: { observation: ConditionsObservation }) {
  const { station, conditions, unavailable, nearby, attribution } = observation;
  return (
    <>
      <Eyebrow>{CONDITIONS_WORDS.reportedBy}</Eyebrow>
      <p className={styles.station}>
        <strong>{station.id}</strong> {station.name ?? CONDITIONS_WORDS.noName}{' '}
        <span>{rangeWords(station.distanceNm, station.bearingDeg)}</span>
      </p>
      <dl className={styles.readings}>
        {Object.entries(conditions).map(([field, { value, unit }]) => (
          <div key={field}>
            <dt>{weatherFieldLabel(field)}</dt>
            <dd>
              {readingText(value, unit)}
              {unit === null && <small>{CONDITIONS_WORDS.noUnit}</small>}
            </dd>
          </div>
        ))}
      </dl>
      {unavailable.length > 0 && (
        <>
          <Eyebrow>{CONDITIONS_WORDS.unavailable}</Eyebrow>
          <p>{weatherFieldLabels(unavailable)}</p>
          <p className={styles.note}>{CONDITIONS_WORDS.unavailableNote}</p>
        </>
      )}
      {nearby.length > 0 && (
        <>
          <Eyebrow>{CONDITIONS_WORDS.nearby}</Eyebrow>
          <ul>
            {nearby.map(({ id, distanceNm, bearingDeg, reports }) => (
              <li key={id} className={styles.station}>
                <strong>{id}</strong> {rangeWords(distanceNm, bearingDeg)}{' '}
                <span>{weatherFieldLabels(reports)}</span>
              </li>
            ))}
          </ul>
          <p className={styles.note}>{CONDITIONS_WORDS.nearbyNote}</p>
        </>
      )}
      <p className={styles.credit}>{attribution ?? CONDITIONS_WORDS.attribution(station.owner)}</p>
    </>
  );
}
