/*
 * Edits the serial part of the draft: device path, baud rate and sentence format. The device list
 * comes from the caller, and with an empty list a message replaces the device choice while the
 * other fields stay usable. Choices work with text, so the baud rate becomes a string for display
 * and a number again on its way to onEdit.
 */
import { NMEA_BAUD_CHOICES, type SerialDeviceInfo } from '../../instruments/feeds/feed-records.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { Button } from '../ui/Button.tsx';
import { FeedNote } from './FeedNote.tsx';
import { FeedChoiceField, type FeedFormProps, FormatField, NO_CHOICE } from './feed-fields.tsx';

interface SerialFormProps extends FeedFormProps {
  devices: readonly SerialDeviceInfo[];
  /**
   * Asks the caller for a new device list; this form does not look for devices itself.
   */
  onRefresh(): void;
}

/** A receiver or gateway that is plugged into this computer. */
export const SerialForm = ({ draft, onEdit, devices, onRefresh }: SerialFormProps) => (
  <>
    <FeedNote>{WORDS.serialIntro}</FeedNote>
    {devices.length === 0 ? (
      <p>{WORDS.noDevices}</p>
    ) : (
      <FeedChoiceField
        label={WORDS.deviceLabel}
        value={draft.path}
        choices={[NO_CHOICE, ...devices.map(({ path, label }) => ({ value: path, label }))]}
        onChoose={(path) => onEdit({ path })}
      />
    )}
    <FeedChoiceField
      label={WORDS.baudLabel}
      value={String(draft.baud)}
      choices={NMEA_BAUD_CHOICES.map(String).map((value) => ({ value, label: value }))}
      onChoose={(baud) => onEdit({ baud: Number(baud) })}
    />
    <FeedNote>{WORDS.baudHint}</FeedNote>
    <FormatField draft={draft} onEdit={onEdit} />
    <Button look="outline" onClick={onRefresh}>
      {WORDS.refresh}
    </Button>
  </>
);
