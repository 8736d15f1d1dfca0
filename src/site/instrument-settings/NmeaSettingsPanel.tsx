/*
 * Draws the desktop settings for the position feed and connects them to one FeedSettings store.
 * The panel subscribes to that store, and the state's kind selects both the warning and the form.
 * Edits, picks from a search and refresh requests go back as calls on the store, whose next state
 * redraws the panel. Signal K differs from the other kinds: its form saves by itself, so the
 * shared connection part is left out.
 */
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import type { NmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { DrawerSection } from '../chart-frame/panels/DrawerSection.tsx';
import type { PositionSourceDescriptor } from '../position/sources/position-source.ts';
import { AutomaticSourcesSection } from './AutomaticSourcesSection.tsx';
import { CanInterfacePicker } from './CanInterfacePicker.tsx';
import { FeedConnection } from './FeedConnection.tsx';
import { FeedKinds } from './FeedKinds.tsx';
import { FeedNote } from './FeedNote.tsx';
import { FindInstruments } from './FindInstruments.tsx';
import { type FeedKind, signalKServerOf } from './feed-draft.ts';
import { FeedSettings, type FeedSettingsState } from './feed-settings.ts';
import { NetworkForm } from './NetworkForm.tsx';
import { SerialForm } from './SerialForm.tsx';
import { SignalKServerForm } from './SignalKServerForm.tsx';
import { SIGNALK_TAKES_EFFECT, SIGNALK_WORDS } from './signalk-words.ts';
import { UdpForm } from './UdpForm.tsx';
import { useInstrumentSearch } from './use-instrument-search.ts';
import { type NetworkLook, useNetworkLook } from './use-network-look.ts';

/**
 * Typed by FeedKind, so adding a kind without a warning fails to compile.
 */
const WARNINGS: Readonly<Record<FeedKind, string>> = {
  automatic: WORDS.unauthenticatedAutomatic,
  tcp: WORDS.unauthenticated,
  udp: WORDS.unauthenticatedUdp,
  serial: WORDS.unauthenticatedDevice,
  can: WORDS.unauthenticatedN2k,
  signalk: SIGNALK_WORDS.unauthenticated,
};

interface NmeaSettingsPanelProps {
  bridge: NmeaBridge;
  /**
   * Selects the words on when a saved Signal K server takes effect, and is passed on to the
   * connection part.
   */
  chartUses: PositionSourceDescriptor['kind'];
  isOpen: boolean;
}

/** The position feed as the desktop application reads it: found by itself, or set by the user. */
export function NmeaSettingsPanel({ bridge, chartUses, isOpen }: NmeaSettingsPanelProps) {
  // The initialiser runs once per mount, which keeps the same store and its draft across renders.
  // A different bridge passed later would not replace it.
  const [settings] = useState(() => new FeedSettings(bridge));
  // Both methods are handed over unbound, so they must work without a receiver. React also needs
  // get to return the same object until something has changed, or it would render again and again.
  const state = useSyncExternalStore(settings.subscribe, settings.get);
  // Opens the store after mounting, even while the panel is closed. The arrow hands open's result
  // to React, so a function returned there runs as the clean-up.
  useEffect(() => settings.open(), [settings]);
  // These hooks stand above the early return because React needs the same hooks in the same order
  // on each render. It also keeps search results and the draft while the panel is closed.
  const search = useInstrumentSearch(bridge);
  const look = useNetworkLook(bridge);
  // Instruments tell of themselves several times a second: nobody draws that behind a closed panel.
  if (!isOpen) return null;
  return (
    <DrawerSection eyebrow={WORDS.heading}>
      <div className="mirl-feed" data-testid="settings.positionFeed">
        <FeedNote>{WORDS.intro}</FeedNote>
        <FeedNote>{WARNINGS[state.kind]}</FeedNote>
        <FeedNote>{WORDS.notEcdis}</FeedNote>
        <FeedKinds bridge={bridge} state={state} onChoose={(kind) => settings.choose(kind)} />
        {bridge.discover && (
          <FindInstruments search={search} onChoose={(found) => settings.fill(found)} />
        )}
        <section className="mirl-feed-part">
          {formOf(state, settings, { bridge, chartUses, look })}
        </section>
        {state.kind !== 'signalk' && (
          <FeedConnection state={state} settings={settings} chartUses={chartUses} />
        )}
      </div>
    </DrawerSection>
  );
}

function formOf(
  state: FeedSettingsState,
  settings: FeedSettings,
  around: Pick<NmeaSettingsPanelProps, 'bridge' | 'chartUses'> & { look: NetworkLook | null },
): ReactNode {
  const { bridge, chartUses, look } = around;
  const fields = {
    draft: state.draft,
    // Forms send just the fields that changed, such as a host alone, and the store receives that
    // partial change.
    onEdit: (change: Partial<FeedSettingsState['draft']>) => settings.edit(change),
  };
  switch (state.kind) {
    case 'automatic':
      return (
        <AutomaticSourcesSection
          bridge={bridge}
          mode={state.mode}
          look={look}
          onMode={(mode) => settings.takeMode(mode)}
          onPin={(source) => settings.pin(source)}
        />
      );
    // This form keeps its own text instead of using the shared draft: it gets the saved server and
    // a found one, and reports back through saveSignalK.
    case 'signalk':
      return (
        <SignalKServerForm
          saved={signalKServerOf(state.source)}
          found={state.found}
          inDesktop
          onSave={(server) => settings.saveSignalK(server)}
          takesEffect={SIGNALK_TAKES_EFFECT[chartUses]}
        />
      );
    case 'tcp':
      return <NetworkForm {...fields} />;
    case 'udp':
      return <UdpForm {...fields} />;
    case 'serial':
      return (
        <SerialForm {...fields} devices={state.devices} onRefresh={() => settings.listDevices()} />
      );
    case 'can':
      return (
        <CanInterfacePicker
          {...fields}
          interfaces={state.interfaces}
          onRefresh={() => settings.listInterfaces()}
        />
      );
  }
}
