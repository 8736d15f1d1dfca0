/*
 * Turns the sync status into a sentence, any further remarks and, where one helps, a way forward.
 * Everything is worked out anew from the status prop. Being switched off or waiting for an answer
 * leads to the settings, while a failed connection offers a retry.
 */
import type { MouseEvent } from 'react';
import { Link } from 'react-router';
import { Button } from '../ui/Button.tsx';
import { BOAT_WORDS as WORDS } from './boat-words.ts';
import styles from './garage.module.css';
import type { GarageSyncStatus } from './garage-sync-status.ts';

export const SETTINGS_SYNC_HREF = '/account#settings-sync';

/**
 * The Record type requires a sentence for every kind, so a new status without one fails to
 * compile.
 */
const SENTENCES: Readonly<Record<GarageSyncStatus['kind'] | 'checking', string>> = {
  checking: WORDS.syncChecking,
  current: WORDS.syncCurrent,
  off: WORDS.syncOff,
  offline: WORDS.syncOffline,
  unreachable: WORDS.syncUnreachable,
  stopping: WORDS.syncStopping,
  unavailable: WORDS.syncUnavailable,
};

/** Whether the boats are travelling with the account, and what to do when they aren't. */
export function GarageSyncLine({
  status,
  onRetry,
  onOpenSyncSettings,
}: {
  status: GarageSyncStatus | { kind: 'checking' };
  onRetry(): void;
  /** Called when the link to the sync settings is pressed, in place of following it. */
  onOpenSyncSettings?: (() => void) | undefined;
}) {
  const { kind } = status;
  // The flags belong to 'current' alone, and unset ones are filtered out. With only tooLarge set,
  // one remark remains, the line loses its quiet look, and no link appears.
  const more =
    status.kind === 'current'
      ? [
          status.awaitingConsent && WORDS.syncAwaitingConsent,
          status.tooLarge && WORDS.syncTooLarge,
          status.isAsking && WORDS.syncAsking,
          status.isRemoved && WORDS.syncRemoved,
        ].filter((sentence) => sentence !== false)
      : [];
  const isQuiet = kind === 'checking' || (kind === 'current' && more.length === 0);
  const leadsToSettings =
    kind === 'off' || (status.kind === 'current' && (status.awaitingConsent || status.isAsking));
  const open = (event: MouseEvent) => {
    if (!onOpenSyncSettings) return;
    // Stops the router's Link from navigating too; without a handler the link is followed as
    // usual.
    event.preventDefault();
    onOpenSyncSettings();
  };
  return (
    <div role="status" className={isQuiet ? styles.quiet : styles.notice}>
      <p>{SENTENCES[kind]}</p>
      {more.map((sentence) => (
        <p key={sentence}>{sentence}</p>
      ))}
      {leadsToSettings && (
        <Link to={SETTINGS_SYNC_HREF} onClick={open}>
          {WORDS.syncOpen} <span aria-hidden="true">→</span>
        </Link>
      )}
      {(kind === 'offline' || kind === 'unreachable') && (
        <Button look="outline" onClick={onRetry}>
          {WORDS.syncRetry}
        </Button>
      )}
    </div>
  );
}
