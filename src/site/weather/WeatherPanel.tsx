import { POSITION_BAR_WORDS } from '../position/words/position-bar-words.ts';
import { Button } from '../ui/Button.tsx';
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
  onTurnOn,
}: {
  weather: MarineWeather;
  hasPosition: boolean;
  /** Whether this build has a service for observed conditions. */
  hasConditions: boolean;
  /** Given while the position is off. */
  onTurnOn?: (() => void) | undefined;
}) {
  if (!hasPosition && onTurnOn)
    return (
      <WeatherNotice {...WEATHER_WORDS.positionOff}>
        <Button look="outline" onClick={onTurnOn}>
          {POSITION_BAR_WORDS.turnOnName}
        </Button>
      </WeatherNotice>
    );
  if (!hasPosition) return <WeatherNotice {...WEATHER_WORDS.noPosition} />;
  const { now, zone, warnings, conditions, forecast } = weather;
  const isWarned = warnings.live.length > 0;
  const warningsPart = <WarningsSection key="warnings" warnings={warnings} now={now} />;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: there is nothing else to scroll from by keys
    <section aria-label={WEATHER_WORDS.title} tabIndex={0}>
      {isWarned && warningsPart}
      {hasConditions && <ConditionsSection conditions={conditions} />}
      {!isWarned && warningsPart}
      <ForecastSection forecast={forecast} zone={zone} />
    </section>
  );
}
