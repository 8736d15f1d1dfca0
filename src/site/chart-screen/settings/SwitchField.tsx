import type { ReactNode } from 'react';
import type { Preference } from '../../preferences/preference.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { SegmentedField } from '../../ui/SegmentedField.tsx';
import './settings.css';
import type { SwitchWords } from './settings-words.ts';

const SIDES = {
  off: ['Off', 'On'],
  hidden: ['Hidden', 'Shown'],
  removed: ['Off', 'Shown'],
} as const;

interface SwitchLook {
  words: SwitchWords;
  /** What the two sides are called. */
  sides?: keyof typeof SIDES;
  /** Written above the field where no heading says it. */
  hasLabel?: boolean;
  testId?: string;
  /** A further sentence after the caption. */
  note?: string;
}

/** A choice of two with its meaning below. */
export function SwitchField({
  words,
  isOn,
  onChange,
  sides = 'off',
  hasLabel = false,
  testId,
  note,
}: SwitchLook & { isOn: boolean; onChange(isOn: boolean): void }) {
  const [off, on] = SIDES[sides];
  return (
    <LabelledField label={hasLabel ? words.label : null} testId={testId}>
      <SegmentedField
        label={words.label}
        options={[
          { value: 'off', label: off },
          { value: 'on', label: on },
        ]}
        value={isOn ? 'on' : 'off'}
        onChange={(side) => onChange(side === 'on')}
        caption={[isOn ? words.on : words.off, note].filter(Boolean).join(' ')}
      />
    </LabelledField>
  );
}

export function PreferenceSwitch({
  preference,
  ...look
}: SwitchLook & { preference: Preference<boolean> }) {
  const [isOn, setOn] = usePreference(preference);
  return <SwitchField {...look} isOn={isOn} onChange={setOn} />;
}

/** The field says its own name to assistive technology; the label is for the eye. */
export function LabelledField({
  label,
  testId,
  children,
}: {
  label: string | null;
  testId?: string;
  children: ReactNode;
}) {
  return (
    <div className="mirl-drawer-field" data-testid={testId}>
      {label && (
        <p className="mirl-drawer-toggle-label" aria-hidden="true">
          {label}
        </p>
      )}
      {children}
    </div>
  );
}
