/*
 * Keeps the Signal K server for a page without the desktop bridge, as a stored preference. The
 * section reads the preference on mount and hands it to the form; a save writes it, reads it back
 * from durable storage and reports whether the two agree. It also asks whether the browser knows a
 * local network permission. If it does not and the page is a secure context, the form gives way to
 * an explanation, with a button to clear a saved server.
 */
import { useEffect, useState } from 'react';
import type { SignalKServer } from '../../instruments/signalk/address.ts';
import { DrawerSection } from '../chart-frame/panels/DrawerSection.tsx';
import { askLocalNetwork } from '../position/sources/page-permission.ts';
import { valueFrom, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { durablePrefs } from '../storage/durable-prefs.ts';
import { Button } from '../ui/Button.tsx';
import { FeedNote } from './FeedNote.tsx';
import { signalKServerOf } from './feed-draft.ts';
import { SignalKServerForm } from './SignalKServerForm.tsx';
import {
  SIGNALK_REACH_WORDS,
  SIGNALK_TAKES_EFFECT_IN_BROWSER,
  SIGNALK_WORDS,
} from './signalk-words.ts';

/** Where a browser takes the boat's position from, when it is not the device itself. */
export function SignalKSettingsSection() {
  const [saved, setSaved] = useState(keptServer);
  const canAsk = useLocalNetworkPermission();
  const save = async (server: SignalKServer | null): Promise<string | null> => {
    // A null server is written as null, which clears the preference; otherwise the address is
    // stored with its kind.
    writePreference(PREFERENCES.positionFeed, server && { kind: 'signalk', ...server });
    const kept = keptServer();
    setSaved(kept);
    // The write counts as kept if the stored copy matches. After clearing, both sides are
    // undefined and match; if storage still returns the old server, the user gets the notKept
    // words.
    const isKept = kept?.host === server?.host && kept?.port === server?.port;
    return isKept ? null : SIGNALK_WORDS.notKept;
  };
  return (
    <DrawerSection eyebrow={SIGNALK_WORDS.heading}>
      <div className="mirl-feed" data-testid="settings.signalk">
        <FeedNote>{SIGNALK_WORDS.intro}</FeedNote>
        <FeedNote>{SIGNALK_WORDS.unauthenticated}</FeedNote>
        <FeedNote>{SIGNALK_WORDS.notEcdis}</FeedNote>
        {globalThis.isSecureContext && canAsk === false ? (
          <>
            <p>{SIGNALK_REACH_WORDS.refusedBrowser}</p>
            {saved && (
              <Button look="outline" onClick={() => save(null)}>
                {SIGNALK_WORDS.clear}
              </Button>
            )}
          </>
        ) : (
          <SignalKServerForm
            saved={saved}
            inDesktop={false}
            localNetworkPermission={canAsk}
            onSave={save}
            takesEffect={SIGNALK_TAKES_EFFECT_IN_BROWSER}
          />
        )}
      </div>
    </DrawerSection>
  );
}

/** Whether the browser has a permission for the local network; null until it has said. */
function useLocalNetworkPermission(): boolean | null {
  // Null also lets the form appear, because the section tests for false explicitly. The form is
  // therefore usable before the answer arrives.
  const [known, setKnown] = useState<boolean | null>(null);
  useEffect(() => {
    let isShown = true;
    void askLocalNetwork('local').then((answer) => {
      // Any answer but 'unsupported' gives true, so true means that the permission exists, not
      // that it was granted.
      if (isShown) setKnown(answer !== 'unsupported');
    });
    return () => {
      // The question cannot be withdrawn, so an answer that comes after unmounting is ignored.
      isShown = false;
    };
  }, []);
  return known;
}

/** What the next opening of the chart will find, not what this page remembers. */
const keptServer = (): SignalKServer | null =>
  signalKServerOf(
    valueFrom(PREFERENCES.positionFeed, durablePrefs.read(PREFERENCES.positionFeed.key)),
  );
