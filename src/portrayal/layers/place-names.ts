/*
 * Turns a table of two groups of names, for water and for land, into MapLibre symbol layers that
 * read the same PLACENAME source layer. Each entry picks its features by class and brings its own
 * font, colours and sizes, while the placement rules are shared. The tiles decide the rest: min_z
 * and max_z bound the zooms of a name, tier picks its size and rank its turn in placement.
 */
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { fadesNames, type LabelColourRole, roleColours } from './label-colours.ts';
import { AREA_NAME_LABEL_PRIORITY } from './label-priorities.ts';
import { AREA_NAME_HALO_WIDTH } from './labels.ts';
import { type RankedSizes, rankedSizeRamp } from './name-ranks.ts';
import { numberOf, textOf } from './text-pieces.ts';

interface PlaceNames {
  id: string;
  classes: readonly string[];
  font: string;
  role: LabelColourRole;
  letterSpacing: number;
  /** The sizes of the names, by tier. */
  sizes: readonly RankedSizes[];
}

/**
 * Each row pairs a zoom with ten sizes, by tier from 0 to 9, and a size of 0 shows no text. A
 * water name of tier 2 thus has 0 at zoom 3 and 9 at zoom 5.
 */
const PLACE_NAMES: readonly PlaceNames[] = [
  {
    id: 'zavo-placename-water',
    classes: ['SEAARE', 'LAKARE', 'RIVERS', 'CANALS', 'PRDARE'],
    font: 'Open Sans Italic',
    role: 'WATER_DEEP',
    letterSpacing: 0.05,
    sizes: [
      [3, [14, 9, 0, 0, 0, 0, 0, 0, 0, 0]],
      [5, [16, 13, 9, 0, 0, 0, 0, 0, 0, 0]],
      [7, [14, 14, 12, 9, 0, 0, 0, 0, 0, 0]],
      [9, [12, 13, 14, 11, 10, 9, 0, 9, 9, 9]],
      [11, [10, 12, 13, 12, 10, 9, 9, 11, 11, 9]],
      [13, [9, 11, 12, 11, 10, 10, 10, 11, 11, 10]],
      [16, [9, 10, 11, 10, 9, 9, 9, 10, 10, 9]],
    ],
  },
  {
    id: 'zavo-placename-land',
    classes: ['LNDRGN', 'LNDARE', 'BUAARE', 'AIRARE'],
    font: 'Open Sans Regular',
    role: 'LAND_REGION',
    letterSpacing: 0.02,
    sizes: [
      [3, [0, 0, 11, 0, 0, 0, 0, 0, 0, 0]],
      [5, [0, 0, 13, 0, 0, 0, 0, 0, 0, 0]],
      [7, [0, 0, 13, 9, 9, 0, 0, 0, 0, 0]],
      [9, [0, 0, 12, 12, 11, 0, 0, 0, 0, 0]],
      [11, [0, 0, 11, 12, 11, 9, 9, 0, 0, 9]],
      [13, [0, 0, 10, 11, 10, 11, 10, 10, 10, 10]],
      [16, [0, 0, 10, 10, 9, 10, 9, 9, 9, 9]],
    ],
  },
];

/** Names from the tiles' own layer of names. */
export function buildPlaceNameLayers(
  sourceId: string,
  table: ColourTableName = 'DAY',
): FeatureLayer[] {
  return PLACE_NAMES.map(({ id, classes, font, role, letterSpacing, sizes }) => {
    const { text, halo } = roleColours(role, table);
    // A missing tier counts as 9 and a missing rank as 9,999,999. MapLibre places lower sort keys
    // first, so names without a rank give way to ranked ones where they collide. Without min_z or
    // max_z the bounds are 0 and 14. When fadesNames is false the spread adds nothing, and the
    // default opacity of 1 holds.
    return featureLayer({
      id,
      type: 'symbol',
      source: sourceId,
      'source-layer': 'PLACENAME',
      minzoom: 3,
      filter: [
        'all',
        ['in', ['get', 'cls'], ['literal', [...classes]]],
        ['<=', numberOf('min_z', 0), ['zoom']],
        ['>=', numberOf('max_z', 14), ['zoom']],
      ],
      layout: {
        'text-field': textOf('name'),
        'text-font': [font],
        'text-size': rankedSizeRamp(numberOf('tier', 9), sizes),
        'text-letter-spacing': letterSpacing,
        'text-max-width': 9,
        'text-padding': 4,
        'text-allow-overlap': false,
        'text-ignore-placement': false,
        'text-optional': true,
        'text-variable-anchor': ['center', 'top', 'bottom', 'left', 'right'],
        'text-radial-offset': 0.3,
        'text-justify': 'auto',
        'symbol-sort-key': numberOf('rank', 9_999_999),
      },
      paint: {
        'text-color': text,
        'text-halo-color': halo,
        'text-halo-width': AREA_NAME_HALO_WIDTH,
        ...(fadesNames(table) && {
          'text-opacity': zoomRamp([3, 0.55], [9, 0.5], [12, 0.4], [16, 0.3]),
        }),
      },
      metadata: {
        'zavo:part': 'label',
        'zavo:placename': true,
        'zavo:labelPriority': AREA_NAME_LABEL_PRIORITY,
      },
    });
  });
}
