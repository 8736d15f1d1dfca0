/** Position in the square world of web maps, 0 to 1 eastwards and southwards. */
export function worldPoint(position: readonly number[]): [number, number] {
  const [lon = 0, lat = 0] = position;
  const sin = Math.sin((lat * Math.PI) / 180);
  const y = 0.5 - Math.log((1 + sin) / (1 - sin)) / (4 * Math.PI);
  return [lon / 360 + 0.5, Math.min(1, Math.max(0, y))];
}
