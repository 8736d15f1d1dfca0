import { ConditionsSection } from './ConditionsSection.tsx';
import { ForecastSection } from './ForecastSection.tsx';
import type { MarineWeather } from './marine-weather.ts';
import { WarningsSection } from './WarningsSection.tsx';
import { WeatherNotice } from './WeatherSection.tsx';
import { WEATHER_WORDS } from './weather-words.ts';

/** What the weather offices say of the water that the boat is in, in their own words. */
export function WeatherPanel({
  weather,
  hasPosition,
  hasConditions,
}: {
  weather: MarineWeather;
  hasPosition: boolean;
  /** Whether this build has a service for observed conditions. */
  hasConditions: boolean;
}) {
  if (!hasPosition) return <WeatherNotice {...WEATHER_WORDS.noPosition} />;
  const { now, zone, warnings, conditions, forecast } = weather;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: there is nothing else to scroll from by keys
    <section aria-label={WEATHER_WORDS.title} tabIndex={0}>
      <WarningsSection warnings={warnings} now={now} />
      {hasConditions && <ConditionsSection conditions={conditions} />}
      <ForecastSection forecast={forecast} zone={zone} />
    </section>
  );
}
