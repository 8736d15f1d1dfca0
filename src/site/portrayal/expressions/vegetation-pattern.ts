import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { areaPatternImageId } from '../catalogue/area-pattern-images.ts';
import { attributeValue } from './attributes.ts';

const WOODS_AND_REED = [4, 5, 6, 11, 12, 21];
const MANGROVES_AND_PALMS = [7, 16, 17];

/** The fill pattern of a vegetation area by its CATVEG code; everything else reads as woods. */
export function vegetationPatternExpression(): ExpressionSpecification {
  return [
    'match',
    attributeValue('CATVEG', 0),
    WOODS_AND_REED,
    areaPatternImageId('VEGATN04'),
    MANGROVES_AND_PALMS,
    areaPatternImageId('MARSHES1'),
    areaPatternImageId('VEGATN03'),
  ];
}
