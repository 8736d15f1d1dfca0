import { leadingCode, leadingWord, listedNames } from '../aids/attribute-readings.ts';
import { type FeatureAttributes, readNumber, readText } from '../aids/feature-readers.ts';
import { attributeValueNames } from '../catalogue/attribute-names.ts';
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
    name: readText(attributes.OBJNAM),
    categoryCode: leadingCode(attributes.CATBRG),
    categoryLabel: leadingWord(attributes.CATBRG, BRIDGE_CATEGORY_WORDS),
    verticalClearance: readNumber(attributes.VERCLR),
    verticalClearanceClosed: readNumber(attributes.VERCCL),
    verticalClearanceOpen: readNumber(attributes.VERCOP),
    horizontalClearance: readNumber(attributes.HORCLR),
    status: listedNames('STATUS', attributes.STATUS),
    condition: leadingWord(attributes.CONDTN, attributeValueNames('CONDTN')),
    information: readText(attributes.INFORM),
    nationalName: readText(attributes.NOBJNM),
    sourceIndication: readText(attributes.SORIND),
    sourceDate: readText(attributes.SORDAT),
  };
}
