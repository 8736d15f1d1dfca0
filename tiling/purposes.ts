import {
  NAVIGATIONAL_PURPOSES,
  type NavigationalPurpose,
  PURPOSE_ALIASES,
} from '../src/portrayal/style/navigational-purposes.ts';
import type { ChartFeature } from './feature-files.ts';

/** The purpose of a feature's chart stands in its cell's name. */
export function purposeOf({ properties }: ChartFeature): NavigationalPurpose | null {
  const { _cell_id: cell } = properties;
  const digit = typeof cell === 'string' ? cell.charAt(2) : '';
  const counts = (purpose: NavigationalPurpose) =>
    purpose === digit || PURPOSE_ALIASES[purpose]?.includes(digit);
  return NAVIGATIONAL_PURPOSES.find(counts) ?? null;
}
