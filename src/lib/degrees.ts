/** A position as it stands on a chart's border: 41°22.5′ N 70°45.3′ W. */
export const formatDegreesMinutes = (lat: number, lon: number): string =>
  `${degreesMinutes(lat, 'N', 'S')} ${degreesMinutes(lon, 'E', 'W')}`;

function degreesMinutes(value: number, positive: string, negative: string): string {
  // In tenths of a minute, so that 59.97′ becomes the next whole degree.
  const tenths = Math.round(Math.abs(value) * 600);
  const minutes = ((tenths % 600) / 10).toFixed(1).padStart(4, '0');
  return `${Math.floor(tenths / 600)}°${minutes}′ ${value >= 0 ? positive : negative}`;
}
