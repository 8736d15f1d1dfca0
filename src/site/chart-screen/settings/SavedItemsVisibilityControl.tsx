/*
 * Chooses between a working switch for signed-in users and a locked field with an invitation to
 * sign in.
 */
import { LockedSegmentedField } from '../../ui/LockedSegmentedField.tsx';
import { SwitchField } from './SwitchField.tsx';
import { SAVED_ITEMS_WORDS } from './settings-words.ts';

/** Shows or hides every saved mark, or every saved route. */
export function SavedItemsVisibilityControl({
  kind,
  isSignedIn,
  isShown,
  onChange,
}: {
  kind: 'waypoints' | 'routes';
  isSignedIn: boolean;
  isShown: boolean;
  onChange(isShown: boolean): void;
}) {
  const { label, items } = SAVED_ITEMS_WORDS[kind];
  const { shown, hidden, signedOut } = SAVED_ITEMS_WORDS;
  // Signed out, isShown and onChange are not used: waypoints are locked on Shown and routes on
  // Hidden, whatever the caller passes. The field stays visible so that its caption can explain
  // why.
  if (!isSignedIn) {
    return (
      <LockedSegmentedField
        label={label}
        options={['Hidden', 'Shown']}
        lockedSelection={kind === 'waypoints' ? 'Shown' : 'Hidden'}
        caption={signedOut(items)}
      />
    );
  }
  return (
    <SwitchField
      sides="hidden"
      words={{ label, on: shown(items), off: hidden }}
      isOn={isShown}
      onChange={onChange}
    />
  );
}
