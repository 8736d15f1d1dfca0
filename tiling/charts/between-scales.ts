import type { Position } from 'geojson';
import { type Box, boxOf, overlap } from '../boxes.ts';
import type { ChartFeature, Shape } from '../feature-files.ts';
import { purposeOf } from '../purposes.ts';
import { firstZoomInScale, scaleLimitFor } from '../zoom-spans.ts';
import { type Extent, extentOf, squareAround } from './coverage.ts';
import { takeoverZoom } from './held-aids.ts';
import { covers, partGeometry } from './part-geometry.ts';
import { middleOf } from './place-of-name.ts';

/** How far charts of different scales may place the same thing apart, in degrees. */
const APART = 0.003;

/**
 * A finer chart may ask for a larger scale before it shows a thing than the scale at which the coarser
 * chart's own gives way, and between the two there would be neither. So it is shown from that scale on.
 */
export function closeScaleGaps(
  features: readonly ChartFeature[],
  isDrawn: (feature: ChartFeature) => boolean,
): ChartFeature[] {
  const givingWay = new Map<string, { shape: Shape; box: Box }[]>();
  for (const feature of features) {
    const { _dominated_by_min: by } = feature.properties;
    if (by === undefined) continue;
    const name = `${feature.class} ${by}`;
    const group = givingWay.get(name) ?? [];
    givingWay.set(name, group);
    group.push({ shape: feature.geometry, box: boxOf(feature.geometry.coordinates) });
  }
  return features.filter(isDrawn).map((feature) => {
    const purpose = purposeOf(feature);
    const coarser = givingWay.get(`${feature.class} ${purpose}`);
    if (!purpose || !coarser) return feature;
    const takeover = takeoverZoom(feature, purpose);
    if (firstZoomInScale(feature) <= takeover) return feature;
    const middle = middleOf(feature);
    const around = squareAround(middle, APART);
    const isThere = coarser.some(
      ({ shape, box }) => overlap(box, around.box) && reaches(shape, middle, around),
    );
    if (!isThere) return feature;
    const SCAMIN = scaleLimitFor(feature, takeover);
    return { ...feature, properties: { ...feature.properties, SCAMIN } };
  });
}

/** Whether a shape lies around a place or comes near it; to cut areas would take far longer. */
function reaches(shape: Shape, place: Position, around: Extent): boolean {
  if (shape.type !== 'Polygon' && shape.type !== 'MultiPolygon') {
    return partGeometry(shape, around).within !== null;
  }
  const extent = extentOf(shape.type === 'Polygon' ? shape.coordinates : shape.coordinates.flat());
  const edges: Shape = { type: 'MultiLineString', coordinates: [...extent.rings] };
  return covers(extent, place) || partGeometry(edges, around).within !== null;
}
