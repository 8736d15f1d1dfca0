import { useCallback } from 'react';
import { pageFunctions } from '../auth/page-functions.ts';
import { createConditionsTransport } from '../backend/transports/conditions-transport.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { useReportActivity, useReportToMenu } from '../chart-frame/feature-reports.ts';
import { lastKnownFix } from '../position/position-reading.ts';
import { useBoatPosition, useOwnSwitch } from '../position/use-boat-position.ts';
import { createNwsClient } from './nws-client.ts';
import { useMarineWeather } from './use-marine-weather.ts';
import { useWeatherPlace } from './use-weather-place.ts';
import { WeatherPanel } from './WeatherPanel.tsx';

const NWS = createNwsClient(BUILD_SETTINGS.nwsBaseUrl);
const CONDITIONS = pageFunctions && createConditionsTransport(pageFunctions);

/** The weather panel. It stays when it is closed, but then asks nobody. */
export function LiveWeatherPanel({ isOpen }: { isOpen: boolean }) {
  const position = useBoatPosition();
  const place = useWeatherPlace(position);
  const isOff = useOwnSwitch() === 'off';
  const weather = useMarineWeather({
    nws: isOpen ? NWS : null,
    conditions: isOpen ? CONDITIONS : null,
    place,
    lastFix: useCallback(() => lastKnownFix(position.get()), [position]),
  });
  const { warnings, forecast, conditions } = weather;
  useReportActivity('warnings', warnings.status);
  useReportActivity('forecast', forecast.status);
  useReportActivity('conditions', conditions.status);
  useReportToMenu('warnings', warnings);
  useReportToMenu('conditions', conditions);
  return (
    <WeatherPanel
      weather={weather}
      hasPosition={place !== null}
      hasConditions={CONDITIONS !== null}
      onTurnOn={isOff ? position.turnOn : undefined}
    />
  );
}
