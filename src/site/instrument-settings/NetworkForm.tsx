/*
 * Edits the draft for a feed reached by host and port, with an optional gateway preset to start
 * from. The component keeps no state: values come from the draft, and each change goes out through
 * onEdit as a partial record.
 */
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { Button } from '../ui/Button.tsx';
import { DISCOVERY } from './discovery-words.ts';
import { FeedNote } from './FeedNote.tsx';
import { FeedChoiceField, type FeedFormProps, FeedTextField, FormatField } from './feed-fields.tsx';
import { GATEWAY_PRESETS, presetAddressLabel, presetAddressSentence } from './gateway-presets.ts';

/** An instrument or gateway at an address on the boat's network. */
export function NetworkForm({ draft, onEdit }: FeedFormProps) {
  const preset = GATEWAY_PRESETS.find(({ id }) => id === draft.preset);
  // Optional: the button copies this address into the host field when pressed. Choosing the preset
  // alone leaves the host as it was.
  const address = preset?.ownNetworkAddress;
  return (
    <>
      <FeedChoiceField
        label={DISCOVERY.presetLabel}
        value={draft.preset}
        choices={[
          { value: '', label: DISCOVERY.presetNone },
          ...GATEWAY_PRESETS.map(({ id, label }) => ({ value: id, label })),
        ]}
        onChoose={(id) => {
          // A preset without a port, or the empty choice, changes the preset alone and keeps the
          // port already typed. A known port is turned into text because the draft holds what the
          // field shows.
          const port = GATEWAY_PRESETS.find((known) => known.id === id)?.port;
          onEdit({ preset: id, ...(port && { port: String(port) }) });
        }}
      />
      {preset?.note && <FeedNote>{preset.note}</FeedNote>}
      {address && (
        <>
          <FeedNote>{presetAddressSentence(address)}</FeedNote>
          <Button look="outline" onClick={() => onEdit({ host: address })}>
            {presetAddressLabel(address)}
          </Button>
        </>
      )}
      <FeedTextField
        label={WORDS.hostLabel}
        value={draft.host}
        placeholder={WORDS.hostHint}
        inputMode="url"
        onType={(host) => onEdit({ host })}
      />
      <FeedTextField
        label={WORDS.portLabel}
        value={draft.port}
        placeholder={WORDS.portHint}
        inputMode="numeric"
        onType={(port) => onEdit({ port })}
      />
      <FormatField draft={draft} onEdit={onEdit} />
    </>
  );
}
