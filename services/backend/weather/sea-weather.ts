/** What it is like at one place and time. Directions are where wind and waves come from. */
export interface SeaWeather {
  windDirection: number;
  windSpeedKnots: number;
  windGustKnots: number;
  waveHeightMetres: number;
  dominantWavePeriodSeconds: number;
  averageWavePeriodSeconds: number;
  waveDirection: number;
  pressureHectopascals: number;
  /** The change of pressure over the last three hours. */
  pressureTendencyHectopascals: number;
  airCelsius: number;
  waterCelsius: number;
  dewPointCelsius: number;
  visibilityMiles: number;
}

const HOUR_MS = 3_600_000;
const YEAR_HOURS = 8_766;

/** Invented weather that passes over the sample charts: the same time and place give the same. */
export function seaWeatherAt(timeMs: number, lon: number, lat: number): SeaWeather {
  const hours = timeMs / HOUR_MS;
  /** Fronts arrive from the west, and no two swings keep step for long. */
  const swing = (periodHours: number, lead = 0) =>
    Math.sin((2 * Math.PI * (hours - lead - 3 * lon - lat)) / periodHours);
  const season = Math.sin((2 * Math.PI * (hours - 2_900)) / YEAR_HOURS);
  const front = swing(83) + 0.4 * swing(29);
  const windSpeedKnots = Math.max(0, 13 - 7 * front + 3 * swing(7.3));
  const windDirection = turned(235 + 70 * swing(83, 12) + 15 * swing(11));
  const waveHeightMetres = 0.3 + 0.006 * Math.max(0, 13 - 7 * front) ** 2;
  const pressureAt = (lead: number) => 1014 + 9 * (swing(83, 6 + lead) + 0.4 * swing(29, lead));
  const airCelsius = 11 + 10 * season + 3 * swing(24, 9) + 2 * front;
  const spread = 2.5 + 2 * swing(37);
  return {
    windDirection,
    windSpeedKnots,
    windGustKnots: windSpeedKnots * 1.25 + 1,
    waveHeightMetres,
    dominantWavePeriodSeconds: 5 + 1.8 * waveHeightMetres,
    averageWavePeriodSeconds: 4 + 1.2 * waveHeightMetres,
    waveDirection: turned(windDirection - 20),
    pressureHectopascals: pressureAt(0),
    pressureTendencyHectopascals: pressureAt(0) - pressureAt(3),
    airCelsius,
    waterCelsius: 11 + 7 * Math.sin((2 * Math.PI * (hours - 3_900)) / YEAR_HOURS),
    dewPointCelsius: airCelsius - spread,
    visibilityMiles: spread < 1 ? 0.5 + spread : 10,
  };
}

const turned = (degrees: number): number => ((degrees % 360) + 360) % 360;
