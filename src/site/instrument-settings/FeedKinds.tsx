/*
 * Draws the choice between the kinds of feed that the bridge offers, and marks the one in use. The
 * chosen kind and the kind in use are separate: the first comes from the form, the second is
 * derived from the mode and source. Where they differ, a note tells that the choice is still
 * pending. The chosen kind stays in the list even if the bridge doesn't offer it, so that one
 * button is always checked.
 */
import { useId } from 'react';
import {
  type NmeaBridge,
  offersAutomatic,
  offersNmea2000,
  offersSignalK,
  offersUdp,
} from '../../desktop-bridge/desktop-bridge.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { FeedNote } from './FeedNote.tsx';
import type { FeedKind } from './feed-draft.ts';
import type { FeedSettingsState } from './feed-settings.ts';
import { feedSourceText, pendingChoiceNote } from './feed-settings-words.ts';
import { SIGNALK_WORDS } from './signalk-words.ts';

/**
 * The record type demands a label for every kind.
 */
const LABELS: Readonly<Record<FeedKind, string>> = {
  automatic: WORDS.kindAutomatic,
  tcp: WORDS.kindNetwork,
  udp: WORDS.kindUdp,
  serial: WORDS.kindSerial,
  signalk: SIGNALK_WORDS.kindSignalK,
  can: WORDS.kindN2k,
};
/**
 * Sets the order on the screen. The type doesn't notice a missing kind here, so a new one must be
 * added by hand or it gets no button.
 */
const KINDS: readonly FeedKind[] = ['automatic', 'tcp', 'udp', 'serial', 'signalk', 'can'];

interface FeedKindsProps {
  bridge: NmeaBridge;
  state: FeedSettingsState;
  onChoose(kind: FeedKind): void;
}

/** Where a feed can come from, with the one that is in use. Choosing one sends nothing yet. */
export function FeedKinds({ bridge, state, onChoose }: FeedKindsProps) {
  // A shared name makes the radio buttons one group; a generated one keeps it apart from other
  // groups on the page.
  const name = useId();
  const offers: Readonly<Record<FeedKind, boolean>> = {
    automatic: offersAutomatic(bridge),
    tcp: true,
    udp: offersUdp(bridge),
    serial: Boolean(bridge.devices && bridge.setSource),
    signalk: offersSignalK(bridge),
    can: offersNmea2000(bridge),
  };
  // TCP and UDP alone don't bring up the choice.
  if (!offers.automatic && !offers.serial && !offers.signalk && !offers.can) return null;
  const { kind: chosen, source } = state;
  const inUse = kindInUse(state);
  return (
    <>
      <fieldset className="mirl-feed-kinds">
        <legend className="mirl-feed-heading">{WORDS.kindLabel}</legend>
        {KINDS.filter((kind) => offers[kind] || kind === chosen).map((kind) => (
          <label key={kind} className="mirl-feed-kind">
            <input
              type="radio"
              name={name}
              checked={kind === chosen}
              onChange={() => onChoose(kind)}
            />
            <span>
              {LABELS[kind]}
              {kind === inUse && source && <small>{feedSourceText(source)}</small>}
            </span>
            {kind === inUse && <span className="mirl-feed-tag">{WORDS.kindInUse}</span>}
          </label>
        ))}
      </fieldset>
      <FeedNote>{choiceNote(chosen, inUse)}</FeedNote>
      <FeedNote>{WORDS.oneFeedOnly}</FeedNote>
      {offers.can && <FeedNote>{WORDS.oneFeedOnlyN2k}</FeedNote>}
      {!offers.can && offers.serial && <FeedNote>{WORDS.n2kElsewhere}</FeedNote>}
      {offers.signalk && <FeedNote>{SIGNALK_WORDS.desktopChoice}</FeedNote>}
    </>
  );
}

/**
 * Automatic mode goes before any source: with a TCP source in automatic mode, the kind in use is
 * automatic and not tcp.
 */
const kindInUse = ({ mode, source }: FeedSettingsState): FeedKind | null =>
  mode?.mode === 'automatic' ? 'automatic' : (source?.kind ?? null);

function choiceNote(chosen: FeedKind, inUse: FeedKind | null): string | null {
  // Comes first, so that with nothing in use this is told whatever is chosen.
  if (inUse === null) return WORDS.kindNoneInUse;
  // Automatic gets no note about saving.
  if (chosen === inUse || chosen === 'automatic') return null;
  // The note takes the label of the button to press, which for Signal K has wording of its own.
  return pendingChoiceNote(chosen === 'signalk' ? SIGNALK_WORDS.save : WORDS.save);
}
