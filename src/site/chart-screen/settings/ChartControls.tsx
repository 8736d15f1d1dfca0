/*
 * Three controls of the chart's look: the symbol family, the level of detail and the tint of
 * shallow water. Each reads its current value from shared state or a stored preference and writes
 * the choice straight back, so none holds a draft. The captions do more than describe: they report
 * symbols still loading or failed, detail thinned at night, and why the tint can't be used.
 */
import { formatLength } from '../../../lib/units.ts';
import { SYMBOL_FAMILIES } from '../../../portrayal/style/chart-style.ts';
import { SAFETY_DEPTH_WORDS } from '../../boats/safety-depth-words.ts';
import { useBoatInForce } from '../../boats/use-boat-in-force.ts';
import { useChartPicture, useChartScreen } from '../../chart-frame/chart-screen.ts';
import { useDisplay } from '../../display/display-context.ts';
import { COMPLEXITY_COPY, COMPLEXITY_LEVELS } from '../../preferences/chart-detail.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { LockedSegmentedField } from '../../ui/LockedSegmentedField.tsx';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import { DETAIL_WORDS } from './settings-words.ts';
import { SYMBOL_FAMILY_LABELS, symbologyCaption } from './symbology-caption.ts';

const FAMILY_OPTIONS = SYMBOL_FAMILIES.map((value) => ({
  value,
  label: SYMBOL_FAMILY_LABELS[value],
}));
const LEVEL_OPTIONS = COMPLEXITY_LEVELS.map((value) => ({
  value,
  label: COMPLEXITY_COPY[value].label,
}));

/** Shows the symbols that are on the chart, also while others are on their way. */
export function SymbolFamilyControl() {
  const { canvas } = useChartPicture();
  const { symbolFamily, chooseSymbolFamily } = useDisplay().symbols;
  // `selection` can differ from what was asked for while a family is loading. Before there is a
  // canvas, the requested family stands in as the applied one, so the control has a value from the
  // start.
  const { selection, caption, busy } = symbologyCaption({
    requested: symbolFamily,
    applied: canvas?.symbolFamily ?? symbolFamily,
    pending: canvas?.symbolFamilyPending ?? false,
    error: canvas?.symbolFamilyError ?? null,
    rethemeError: canvas?.symbolRethemeError ?? null,
    drawn: canvas?.ready ?? false,
  });
  return (
    <SegmentedField
      label="Symbols"
      options={FAMILY_OPTIONS}
      value={selection}
      onChange={chooseSymbolFamily}
      caption={caption}
      busy={busy}
    />
  );
}

export function ChartDetailControl() {
  const [level, setLevel] = usePreference(PREFERENCES.complexity);
  // Only adds a sentence to the caption. The stored level stays as chosen while the night watch
  // thins the detail.
  const { thinsDetail } = useDisplay().nightWatch;
  return (
    <SegmentedField
      label={DETAIL_WORDS.label}
      options={LEVEL_OPTIONS}
      value={level}
      onChange={setLevel}
      caption={`${COMPLEXITY_COPY[level].summary}${thinsDetail ? ` ${DETAIL_WORDS.thinned}` : ''}`}
    />
  );
}

/** Tints what is too shallow for the boat in force; without her numbers there is nothing to tint. */
export function SafetyDepthControl() {
  const { userId } = useChartScreen();
  const boat = useBoatInForce(userId);
  const [isOn, setOn] = usePreference(PREFERENCES.safetyDepthWash);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const { label, noBasis, washExplanation } = SAFETY_DEPTH_WORDS;
  // Two cases lock the control: no boat in force, or a boat without a basis to measure against.
  // The stored preference isn't touched meanwhile, so an earlier `on` applies again once there is
  // a basis.
  if (boat.kind !== 'boat' || !boat.basis) {
    // A boat that doesn't say what is missing counts as missing both figures. While the boat is
    // still unread this gives `noBoat` too, but the caption below is then `false`, so nobody is
    // told there is no boat before that is known.
    const missing = boat.kind === 'boat' ? (boat.missing ?? 'both') : 'noBoat';
    return (
      <LockedSegmentedField
        label={label}
        options={['Off', DETAIL_WORDS.tint]}
        lockedSelection="Off"
        caption={boat.kind !== 'unread' && noBasis[missing]}
      />
    );
  }
  // The field works with words and the preference with a boolean, so the value is translated on
  // the way in and on the way out. The caption states the basis in the reader's own units.
  return (
    <SegmentedField
      label={label}
      options={[
        { value: 'off', label: 'Off' },
        { value: 'on', label: DETAIL_WORDS.tint },
      ]}
      value={isOn ? 'on' : 'off'}
      onChange={(side) => setOn(side === 'on')}
      caption={`${formatLength(boat.basis.meters, units, 1)} — ${washExplanation}`}
    />
  );
}
