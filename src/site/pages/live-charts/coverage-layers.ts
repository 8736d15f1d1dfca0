import type {
  ExpressionSpecification,
  FillLayerSpecification,
  LineLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';

export const COVERAGE_SOURCE = 'zavo-enc-coverage';
export const COVERAGE_CELLS = 'coverage_cells';

export type CoverageMapStatus = 'charted' | 'empty' | 'unavailable';

export interface CoverageFrame {
  id: string;
  label: string;
  /** West, south, east, north; an east beyond 180 lies past the date line. */
  bounds: [number, number, number, number];
}

/** The first is shown first. */
export const COVERAGE_FRAMES: readonly [CoverageFrame, ...CoverageFrame[]] = [
  { id: 'opening', label: 'Alaska to the Caribbean', bounds: [-179, 5, -60, 73] },
  { id: 'all', label: 'Every cell', bounds: [130, -80, 330, 81.6] },
];

export type ScaleBand = 'Overview' | 'General' | 'Coastal' | 'Approach' | 'Harbor';

/** The style variables that hold the colours of the bands, on the map and beside it. */
export const SCALE_BAND_VARIABLES: Readonly<Record<ScaleBand, string>> = {
  Overview: 'scale-overview',
  General: 'scale-general',
  Coastal: 'scale-coastal',
  Approach: 'scale-approach',
  Harbor: 'scale-harbor',
};

/** The outlines of the cells in the colours of their bands; none when no colour can be read. */
export function coverageLayers(
  readVariable: (name: string) => string,
): (FillLayerSpecification | LineLayerSpecification)[] {
  const colours = Object.entries(SCALE_BAND_VARIABLES).flatMap(([band, variable]) => {
    const colour = asColour(readVariable(variable));
    return colour ? [[band, colour] as const] : [];
  });
  const last = colours.at(-1);
  if (!last) return [];
  const cases: unknown = ['match', ['get', 'scale_band'], ...colours.flat(), last[1]];
  const colour = cases as ExpressionSpecification;
  const cells = { source: COVERAGE_SOURCE, 'source-layer': COVERAGE_CELLS };
  return [
    {
      id: 'coverage-cell-fill',
      type: 'fill',
      ...cells,
      paint: { 'fill-color': colour, 'fill-opacity': 0.14 },
    },
    {
      id: 'coverage-cell-line',
      type: 'line',
      ...cells,
      paint: {
        'line-color': colour,
        'line-opacity': 0.55,
        'line-width': ['interpolate', ['linear'], ['zoom'], 2, 0.4, 6, 0.7, 8, 1],
      },
    },
  ];
}

/** The renderer knows the older way of writing a colour: "175.2 61.8% 47.3%" gets its commas. */
function asColour(value: string): string | null {
  const parts = value.trim().split(/\s+/);
  const [hue = '', ...rest] = parts;
  const isColour =
    parts.length === 3 && /^-?[\d.]+$/.test(hue) && rest.every((part) => /^[\d.]+%$/.test(part));
  return isColour ? `hsl(${parts.join(', ')})` : null;
}
