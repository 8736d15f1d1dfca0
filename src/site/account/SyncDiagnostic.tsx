/*
 * Runs one sync when it is mounted and puts the outcome, with the device's id, into a status line.
 * describeOutcome turns the outcome into words, and a thrown error shows its own message instead.
 */
import { useEffect, useState } from 'react';
import { readDeviceId } from '../storage/device-id.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import type { SyncOutcome } from '../sync/record-sync.ts';
import { waypointSync } from '../sync/record-syncs.ts';
import styles from './Account.module.css';

const WORDS = {
  label: 'Waypoint sync diagnostic: ',
  running: 'Syncing…',
  off: 'Waypoint sync is not switched on for this account.',
  failed: 'Sync failed.',
};

/** Syncs the waypoints once, and tells what came and went. */
export function SyncDiagnostic({ sync = waypointSync.run }: { sync?: () => Promise<SyncOutcome> }) {
  const [text, setText] = useState(WORDS.running);
  useEffect(() => {
    // Cleared on unmount, so a sync that ends later no longer sets the text.
    let isShown = true;
    const say = (result: string) => {
      if (isShown) setText(result);
    };
    // Waits for both the sync and the device id; if either fails, only the failure is shown. An
    // error with an empty message falls back to the general words.
    Promise.all([sync(), readDeviceId(hostPlatform.kv)]).then(
      ([outcome, device]) => say(`${describeOutcome(outcome)} · device ${device}`),
      (failure: unknown) => say((failure instanceof Error && failure.message) || WORDS.failed),
    );
    return () => {
      isShown = false;
    };
  }, [sync]);
  return (
    <p role="status" className={styles.note}>
      {WORDS.label}
      {text}
    </p>
  );
}

/**
 * Pulled 3, applied 2, pushed 0 and nothing else reads "Pulled 3, applied 2, pushed 0": these
 * three are named even at zero, skipped and held records only above it.
 */
export function describeOutcome(outcome: SyncOutcome): string {
  const { ok, reason, pulled, applied, pushed, skipped, conflicts } = outcome;
  // Comes first, because a sync that is switched off would otherwise read as a failure with
  // counts.
  if (reason === 'consent-not-granted') return WORDS.off;
  const counts = [`Pulled ${pulled}`, `applied ${applied}`, `pushed ${pushed}`];
  if (skipped > 0) counts.push(`skipped ${skipped}`);
  if (conflicts.length > 0) counts.push(`${conflicts.length} held for review`);
  const said = counts.join(', ');
  // A failure still tells how far the sync came before it stopped, and why.
  return ok ? said : `${WORDS.failed} ${said} (${reason})`;
}
