/** What is drawn over the chart, each feature by its own component. */
export function MapLayers() {
  return null;
}
