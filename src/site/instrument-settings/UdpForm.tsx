import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { FeedNote } from './FeedNote.tsx';
import { type FeedFormProps, FeedTextField, FormatField } from './feed-fields.tsx';

/** A gateway that sends to every computer on the boat's network. */
export const UdpForm = ({ draft, onEdit }: FeedFormProps) => (
  <>
    <FeedNote>{WORDS.udpIntro}</FeedNote>
    <FeedTextField
      label={WORDS.udpHostLabel}
      value={draft.udpHost}
      placeholder={WORDS.udpHostHint}
      inputMode="decimal"
      onType={(udpHost) => onEdit({ udpHost })}
    />
    <FeedTextField
      label={WORDS.portLabel}
      value={draft.udpPort}
      placeholder={WORDS.udpPortHint}
      inputMode="numeric"
      onType={(udpPort) => onEdit({ udpPort })}
    />
    <FormatField draft={draft} onEdit={onEdit} />
  </>
);
