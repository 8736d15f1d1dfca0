import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { areaPatternImageId } from '../catalogue/area-pattern-images.ts';
import { attributeValue } from '../language/attributes.ts';

const MANGROVES = [7, 21];
const REED = 11;

/** The fill pattern of a vegetation area by its CATVEG code; everything else reads as woods. */
export function vegetationPatternExpression(): ExpressionSpecification {
  return [
    'match',
    attributeValue('CATVEG', 0),
    MANGROVES,
    areaPatternImageId('VEGATN04'),
    REED,
    areaPatternImageId('MARSHES1'),
    areaPatternImageId('VEGATN03'),
  ];
}
