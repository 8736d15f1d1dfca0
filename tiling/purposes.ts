import {
  type NavigationalPurpose,
  purposeOfCell,
} from '../src/portrayal/style/navigational-purposes.ts';
import type { ChartFeature } from './feature-files.ts';

export const purposeOf = ({ properties }: ChartFeature): NavigationalPurpose | null =>
  purposeOfCell(properties._cell_id);
