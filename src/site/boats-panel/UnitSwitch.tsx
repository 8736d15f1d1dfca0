/*
 * Offers metres or feet for the boats' figures. The unit comes from the parent and a press is only
 * reported through onChoose, so nothing is remembered here.
 */
import type { GarageUnit } from '../boats/boat-units.ts';
import { SegmentedField } from '../ui/SegmentedField.tsx';
import { BOAT_WORDS as WORDS } from './boat-words.ts';

const UNITS: { value: GarageUnit; label: string }[] = [
  { value: 'meters', label: WORDS.unitsMeters },
  { value: 'feet', label: WORDS.unitsFeet },
];

export const UnitSwitch = ({
  unit,
  onChoose,
}: {
  unit: GarageUnit;
  onChoose(unit: GarageUnit): void;
}) => (
  <SegmentedField
    label={WORDS.unitsLabel}
    options={UNITS}
    value={unit}
    onChange={onChoose}
    caption={WORDS.unitsOfChart}
  />
);
