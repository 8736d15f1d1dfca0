import type { MarineWeather } from './marine-weather.ts';
import type { MarineZone } from './marine-zone.ts';
import type { ZoneForecast } from './nws-client.ts';
import { AgeLine, Eyebrow, WeatherNotice, WeatherSection } from './WeatherSection.tsx';
import styles from './weather.module.css';
import { issuedLine } from './weather-times.ts';
import { FORECAST_WORDS, forecastFailureWords } from './weather-words.ts';

export function ForecastSection({
  forecast,
  zone,
}: {
  forecast: MarineWeather['forecast'];
  zone: MarineZone | null;
}) {
  const { status, failure, data, currency } = forecast;
  const isLoading = status === 'loading';
  return (
    <WeatherSection heading={FORECAST_WORDS.heading} note={FORECAST_WORDS.note}>
      {status === 'failed' && (
        <WeatherNotice {...forecastFailureWords(failure, zone?.id ?? null)} />
      )}
      {(isLoading || currency) && (
        <AgeLine
          loading={isLoading ? FORECAST_WORDS.loading : null}
          stale={currency?.isStale ?? false}
        >
          {currency && issuedLine(currency.issueAgeMs)}
          {currency?.isPastValidity
            ? FORECAST_WORDS.pastValidity
            : currency?.isStale && FORECAST_WORDS.notNewest}
        </AgeLine>
      )}
      {data && zone && <Bulletin forecast={data} zone={zone} />}
    </WeatherSection>
  );
}

function Bulletin({ forecast, zone }: { forecast: ZoneForecast; zone: MarineZone }) {
  const { segment, issuingOffice } = forecast;
  return (
    <>
      <p className={styles.station}>
        {[`${FORECAST_WORDS.zone} ${zone.id}`, zone.name !== zone.id && zone.name]
          .filter(Boolean)
          .join(' · ')}
      </p>
      {segment.headlines.length > 0 && (
        <>
          <Eyebrow>{FORECAST_WORDS.headlines}</Eyebrow>
          {segment.headlines.map((headline) => (
            <p key={headline} className={styles.headline}>
              {headline}
            </p>
          ))}
        </>
      )}
      {segment.passages.map(({ label, text }, index) => (
        <div key={index}>
          {label !== null && <h4 className={styles.period}>{label}</h4>}
          {text && <p>{text}</p>}
        </div>
      ))}
      <p className={styles.note}>{FORECAST_WORDS.seas}</p>
      <p className={styles.credit}>{FORECAST_WORDS.attribution(issuingOffice)}</p>
    </>
  );
}
