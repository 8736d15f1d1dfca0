/** A latitude or longitude in degrees, minutes and seconds, such as 42°21′36.0″N. */
export function formatDms(value: number, isLatitude: boolean): string {
  // Rounded before it is split, so that no seconds come out as 60.0.
  const tenths = Math.round(Math.abs(value) * 36_000);
  const degrees = Math.floor(tenths / 36_000);
  const minutes = Math.floor((tenths % 36_000) / 600);
  const seconds = ((tenths % 600) / 10).toFixed(1);
  const hemisphere = isLatitude ? (value < 0 ? 'S' : 'N') : value < 0 ? 'W' : 'E';
  return `${degrees}°${String(minutes).padStart(2, '0')}′${seconds.padStart(4, '0')}″${hemisphere}`;
}
