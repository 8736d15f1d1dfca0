import type { SeaWeather } from './sea-weather.ts';
import type { Field, Station } from './stations.ts';

export interface Reading {
  value: number;
  unit: string;
}

/** A station's report in the units that were asked for. */
export function readingsOf(
  { reports }: Pick<Station, 'reports'>,
  weather: SeaWeather,
  isImperial: boolean,
): Partial<Record<Field, Reading>> {
  const all = isImperial ? imperial(weather) : metric(weather);
  return Object.fromEntries(
    reports.map((field) => [field, { ...all[field], value: tenths(all[field].value) }]),
  );
}

const metric = (weather: SeaWeather): Record<Field, Reading> => ({
  windDirection: { value: Math.round(weather.windDirection), unit: '°' },
  windSpeed: { value: weather.windSpeedKnots, unit: 'kt' },
  windGust: { value: weather.windGustKnots, unit: 'kt' },
  waveHeight: { value: weather.waveHeightMetres, unit: 'm' },
  dominantWavePeriod: { value: weather.dominantWavePeriodSeconds, unit: 's' },
  averageWavePeriod: { value: weather.averageWavePeriodSeconds, unit: 's' },
  waveDirection: { value: Math.round(weather.waveDirection), unit: '°' },
  pressure: { value: weather.pressureHectopascals, unit: 'hPa' },
  pressureTendency: { value: weather.pressureTendencyHectopascals, unit: 'hPa' },
  airTemperature: { value: weather.airCelsius, unit: '°C' },
  waterTemperature: { value: weather.waterCelsius, unit: '°C' },
  dewPoint: { value: weather.dewPointCelsius, unit: '°C' },
  visibility: { value: weather.visibilityMiles, unit: 'nmi' },
});

const imperial = (weather: SeaWeather): Record<Field, Reading> => ({
  ...metric(weather),
  waveHeight: { value: weather.waveHeightMetres / 0.3048, unit: 'ft' },
  airTemperature: { value: fahrenheit(weather.airCelsius), unit: '°F' },
  waterTemperature: { value: fahrenheit(weather.waterCelsius), unit: '°F' },
  dewPoint: { value: fahrenheit(weather.dewPointCelsius), unit: '°F' },
});

const fahrenheit = (celsius: number): number => celsius * 1.8 + 32;
const tenths = (value: number): number => Math.round(value * 10) / 10;
