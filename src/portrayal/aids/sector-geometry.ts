/*
 * Turns the position of a light and its sectors into one GeoJSON collection that a map can draw.
 * Sectors that are not all-round give arcs, limit lines and bearing labels, while the range rings
 * come from the nominal ranges of all sectors. Every position is worked out by `offset` from a
 * bearing and a distance in nautical miles, and the kinds of feature are told apart by their
 * properties.
 */
import type { Feature, FeatureCollection } from 'geojson';
import { colourAbbrevString } from './light-colours.ts';
import { type LightSector, type LonLat, reciprocalBearing, sectorSpan } from './light-sectors.ts';

const DEFAULT_RADIUS_NM = 0.4;
const INNER_FRACTION = 0.92;
const LIMIT_FROM_INNER = 0.93;
const LIMIT_TO = 1.05;
const LABEL_AT = 1.12;
const ARC_STEP_DEGREES = 3;
const RING_SEGMENTS = 72;

/**
 * The picture of a sectored light: arcs, limit lines with their bearings, and rings at the nominal
 * ranges. Limits are bearings from seaward, so everything is drawn on their reciprocals.
 */
export function buildSectorGeometry(
  light: LonLat,
  sectors: readonly LightSector[],
  radiusNm: number = DEFAULT_RADIUS_NM,
  innerFraction: number = INNER_FRACTION,
): FeatureCollection {
  // Zero here means that there is no inner edge: arcs become slices that reach the light, and
  // limit lines start at the light itself.
  const innerNm = innerFraction > 0 ? radiusNm * innerFraction : 0;
  const at = (bearing: number, distanceNm: number) => offset(light, bearing, distanceNm);
  const drawn = sectors.filter(({ allRound }) => !allRound);
  const limits = drawn.flatMap(({ sectorStart, sectorEnd }) => [sectorStart, sectorEnd]);
  // Neighbouring sectors share a limit, so rounding to a tenth of a degree and the set leave one
  // label for both; 90.02 and 89.98 both become 90.
  const bearings = new Set(limits.map((limit) => Math.round(limit * 10) / 10));
  const ranges = new Set(sectors.flatMap(({ nominalRange }) => nominalRange ?? []));

  const arcs = drawn.map((sector, sectorIndex): Feature => {
    const span = sectorSpan(sector.sectorStart, sector.sectorEnd);
    // A span of 40 degrees gives 14 steps of about 2.86 degrees, so the last point falls exactly
    // on the sector's end.
    const steps = Math.ceil(span / ARC_STEP_DEGREES);
    const start = reciprocalBearing(sector.sectorStart);
    const edge = (distanceNm: number) =>
      Array.from({ length: steps + 1 }, (_, step) => at(start + (span * step) / steps, distanceNm));
    // The inner edge runs backwards, so that the ring goes out along one edge and home along the
    // other without crossing itself.
    const inner = innerNm > 0 ? edge(innerNm).reverse() : [at(0, 0)];
    const outer = edge(radiusNm);
    return {
      type: 'Feature',
      geometry: { type: 'Polygon', coordinates: [[...outer, ...inner, outer[0]!]] },
      properties: { sectorIndex, ...arcProperties(sector) },
    };
  });
  const limitLines = limits.map((limit): Feature => {
    const bearing = reciprocalBearing(limit);
    // With the default sizes a limit line runs from about 0.342 to 0.42 NM, so it sticks out a
    // little on both sides of the arc.
    const coordinates = [at(bearing, innerNm * LIMIT_FROM_INNER), at(bearing, radiusNm * LIMIT_TO)];
    return {
      type: 'Feature',
      geometry: { type: 'LineString', coordinates },
      properties: { type: 'sector-boundary' },
    };
  });
  // The text keeps the charted bearing although the label stands opposite: "90°" is placed to the
  // west of the light.
  const bearingLabels = [...bearings].map((bearing) =>
    point(at(reciprocalBearing(bearing), radiusNm * LABEL_AT), {
      type: 'bearing-label',
      bearing: `${bearing}°`,
      bearingDeg: bearing,
    }),
  );
  const rings = [...ranges].flatMap((range): Feature[] => {
    // The remainder takes the last point back to bearing 0, so the ring closes on exactly the
    // coordinates it began with.
    const coordinates = Array.from({ length: RING_SEGMENTS + 1 }, (_, segment) =>
      at((segment % RING_SEGMENTS) * (360 / RING_SEGMENTS), range),
    );
    return [
      {
        type: 'Feature',
        geometry: { type: 'LineString', coordinates },
        properties: { type: 'range-ring', nominalRange: range },
      },
      point(at(0, range), { type: 'range-label', rangeLabel: `${range} NM` }),
    ];
  });
  return {
    type: 'FeatureCollection',
    features: [...arcs, ...limitLines, ...bearingLabels, ...rings],
  };
}

function arcProperties(sector: LightSector) {
  return {
    colour: sector.colour,
    /** Such as "R", as printed charts write it on the arc. */
    letters: sector.obscured ? null : colourAbbrevString(sector.colourCodes),
    colourHex: sector.colourHex,
    arcColourHex: sector.arcColourHex,
    arcColourToken: sector.arcColourToken,
    obscured: sector.obscured,
    notation: sector.notation,
    sectorStart: sector.sectorStart,
    sectorEnd: sector.sectorEnd,
    nominalRange: sector.nominalRange,
  };
}

function point(coordinates: number[], properties: Record<string, unknown>): Feature {
  return { type: 'Feature', geometry: { type: 'Point', coordinates }, properties };
}

/** On a flat projection around the light, on which a nautical mile is a minute of latitude. */
function offset([longitude, latitude]: LonLat, bearing: number, distanceNm: number): number[] {
  const angle = (bearing * Math.PI) / 180;
  const degrees = distanceNm / 60;
  // Degrees of longitude shrink with the cosine of the latitude; at 60 degrees north the step east
  // has to be twice as many degrees.
  const east = (degrees * Math.sin(angle)) / Math.cos((latitude * Math.PI) / 180);
  return [longitude + east, latitude + degrees * Math.cos(angle)];
}
