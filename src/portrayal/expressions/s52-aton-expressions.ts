import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { SIMPLIFIED_LOOKUP } from '../aids/simplified-lookup.ts';
import type { LookupRow, SymbolLookupTable } from '../aids/symbol-lookup.ts';
import {
  enumeratedAttributeCondition,
  listAttributeCondition,
  stringAttributeCondition,
} from '../language/attributes.ts';
import { type Branch, caseExpression } from '../language/branches.ts';

/** S-57 attribute types: one code (E), a list of codes (L), free text (S). */
type AttributeKind = 'E' | 'L' | 'S';

export const ATTRIBUTE_KINDS: Readonly<Record<string, AttributeKind>> = {
  BOYSHP: 'E',
  BCNSHP: 'E',
  CATLAM: 'E',
  CATCAM: 'E',
  CONVIS: 'E',
  CONRAD: 'E',
  TOPSHP: 'E',
  MARSYS: 'E',
  CATSPM: 'L',
  COLOUR: 'L',
  COLPAT: 'L',
  CATLIT: 'L',
  STATUS: 'L',
  INFORM: 'S',
};

const CONDITIONS = {
  E: enumeratedAttributeCondition,
  L: listAttributeCondition,
  S: stringAttributeCondition,
};

/** S-52's question mark, for an object that no symbol is known for. */
const UNKNOWN_SYMBOL = 'QUESMRK1';

/** The classes whose point symbol is chosen by `lookupTableExpression`. */
export const LOOKUP_SYMBOL_CLASSES: ReadonlySet<string> = new Set(
  Object.keys(SIMPLIFIED_LOOKUP).filter((name) => name !== 'TOPMAR' && name !== 'DAYMAR'),
);

/** The simplified symbol of a feature of this class. */
export function lookupTableExpression(classAcronym: string): ExpressionSpecification | string {
  const table = SIMPLIFIED_LOOKUP[classAcronym];
  if (!table) throw new Error(`s52-aton-expressions: no generated lookup for ${classAcronym}`);
  return lookupExpression(table);
}

/**
 * The image that a look-up table chooses for a feature. `imageFor` gives the image of an S-52
 * symbol; rows of symbols without one are left out.
 */
export function lookupExpression(
  table: SymbolLookupTable,
  imageFor: (symbol: string) => string | null | undefined = (symbol) => symbol,
): ExpressionSpecification | string {
  const fallback = (table.defaultSymbol && imageFor(table.defaultSymbol)) || UNKNOWN_SYMBOL;
  const branches = table.rows.flatMap(({ attrs, symbol }): Branch[] => {
    const image = imageFor(symbol);
    return image ? [[attributeConditionExpression(attrs), image]] : [];
  });
  return branches.length > 0 ? caseExpression(branches, fallback) : fallback;
}

/** Every attribute of a look-up row has its value. */
export function attributeConditionExpression(attrs: LookupRow['attrs']): ExpressionSpecification {
  const conditions = attrs.map(([acronym, value]) => {
    const kind = ATTRIBUTE_KINDS[acronym];
    if (!kind) {
      throw new Error(`s52-aton-expressions: attribute ${acronym} has no declared S-57 type`);
    }
    return CONDITIONS[kind](acronym, value);
  });
  const [only, second] = conditions;
  return only && !second ? only : ['all', ...conditions];
}
