/*
 * Lets the user choose one of the computer's CAN interfaces for the feed's draft. The choice goes
 * out through onEdit and comes back in the draft, so the picker holds no state. With an empty list
 * a sentence takes the place of the field, while the refresh button stays, so that the user can
 * ask for the list again.
 */
import type { CanInterfaceInfo } from '../../instruments/feeds/feed-records.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { Button } from '../ui/Button.tsx';
import { FeedNote } from './FeedNote.tsx';
import { FeedChoiceField, type FeedFormProps, NO_CHOICE } from './feed-fields.tsx';
import { canInterfaceLine, canInterfaceNotes } from './feed-settings-words.ts';

interface CanInterfacePickerProps extends FeedFormProps {
  interfaces: readonly CanInterfaceInfo[];
  onRefresh(): void;
}

/** The boat's NMEA 2000 network, through an interface of this computer. */
export function CanInterfacePicker({
  draft,
  onEdit,
  interfaces,
  onRefresh,
}: CanInterfacePickerProps) {
  // Undefined while nothing is chosen, and also when the drafted interface is no longer in the
  // list; no notes are shown then.
  const chosen = interfaces.find(({ name }) => name === draft.interface);
  return (
    <>
      <FeedNote>{WORDS.n2kIntro}</FeedNote>
      <FeedNote>{WORDS.n2kListens}</FeedNote>
      {interfaces.length === 0 ? (
        <p>{WORDS.noInterfaces}</p>
      ) : (
        <FeedChoiceField
          label={WORDS.interfaceLabel}
          value={draft.interface}
          choices={[
            NO_CHOICE,
            ...interfaces.map((info) => ({ value: info.name, label: canInterfaceLine(info) })),
          ]}
          onChoose={(name) => onEdit({ interface: name })}
        />
      )}
      {chosen && canInterfaceNotes(chosen).map((note) => <FeedNote key={note}>{note}</FeedNote>)}
      <Button look="outline" onClick={onRefresh}>
        {WORDS.refresh}
      </Button>
      <FeedNote>{WORDS.n2kNotice}</FeedNote>
    </>
  );
}
