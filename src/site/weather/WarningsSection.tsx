import { HazardCard } from './HazardCard.tsx';
import type { MarineWeather } from './marine-weather.ts';
import { AgeLine, Eyebrow, WeatherNotice, WeatherSection } from './WeatherSection.tsx';
import styles from './weather.module.css';
import { lastCheckedLine } from './weather-times.ts';
import { WARNINGS_WORDS, warningsFailureWords } from './weather-words.ts';

export function WarningsSection({
  warnings,
  now,
}: {
  warnings: MarineWeather['warnings'];
  now: number;
}) {
  const { status, failure, live, retired, ageMs, stale } = warnings;
  const isLoading = status === 'loading';
  const isEmpty = live.length === 0 && retired.length === 0;
  const cards = (hazards: typeof live) =>
    hazards.map((hazard) => <HazardCard key={hazard.id} hazard={hazard} now={now} />);
  return (
    <WeatherSection heading={WARNINGS_WORDS.heading} note={WARNINGS_WORDS.note}>
      {status === 'failed' && <WeatherNotice {...warningsFailureWords(failure)} />}
      {(isLoading || status === 'ready') && (
        <>
          <AgeLine loading={isLoading ? WARNINGS_WORDS.loading : null} stale={stale}>
            {lastCheckedLine(ageMs, stale)}
          </AgeLine>
          {stale && <p className={styles.note}>{WARNINGS_WORDS.stale}</p>}
          {status === 'ready' && isEmpty && <WeatherNotice {...WARNINGS_WORDS.none} />}
          {live.length > 0 && <Eyebrow>{WARNINGS_WORDS.asIssued}</Eyebrow>}
          {cards(live)}
          {cards(retired)}
        </>
      )}
    </WeatherSection>
  );
}
