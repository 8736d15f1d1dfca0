import type { FeatureAttributes } from '../aids/feature-readers.ts';
import { attributeValueNames } from '../catalogue/attribute-names.ts';
import { leadingCode, leadingWord, listedNames, numberOf, textOf } from './attribute-readings.ts';
import { BRIDGE_CATEGORY_WORDS } from './value-words.ts';

/** What a chart says about a bridge. Clearances are in metres. */
export interface BridgeAttributes {
  name: string | null;
  categoryCode: number | null;
  categoryLabel: string | null;
  verticalClearance: number | null;
  verticalClearanceClosed: number | null;
  verticalClearanceOpen: number | null;
  horizontalClearance: number | null;
  status: string | null;
  condition: string | null;
  information: string | null;
  nationalName: string | null;
  sourceIndication: string | null;
  sourceDate: string | null;
}

export function readBridgeAttributes(attributes: FeatureAttributes): BridgeAttributes {
  return {
    name: textOf(attributes.OBJNAM),
    categoryCode: leadingCode(attributes.CATBRG),
    categoryLabel: leadingWord(attributes.CATBRG, BRIDGE_CATEGORY_WORDS),
    verticalClearance: numberOf(attributes.VERCLR),
    verticalClearanceClosed: numberOf(attributes.VERCCL),
    verticalClearanceOpen: numberOf(attributes.VERCOP),
    horizontalClearance: numberOf(attributes.HORCLR),
    status: listedNames(attributes, 'STATUS', ', '),
    condition: leadingWord(attributes.CONDTN, attributeValueNames('CONDTN')),
    information: textOf(attributes.INFORM),
    nationalName: textOf(attributes.NOBJNM),
    sourceIndication: textOf(attributes.SORIND),
    sourceDate: textOf(attributes.SORDAT),
  };
}
