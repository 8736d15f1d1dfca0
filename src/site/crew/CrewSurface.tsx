/*
 * Reads the crew view from `useCrew` and shares it out among the sections, whose actions go back
 * to the same hook. Connections and invites are judged separately, so if one cannot be read the
 * other still works. Refusals are kept by key, which puts each message in the section it concerns.
 */
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { CrewInvitations, CrewReferrals } from './CrewInvites.tsx';
import { CrewRequests } from './CrewRequests.tsx';
import { CrewRoster } from './CrewRoster.tsx';
import styles from './crew.module.css';
import { pendingRequests, rosterConnections } from './crew-records.ts';
import type { UnknownReason } from './crew-view.ts';
import { SURFACE_WORDS as WORDS } from './crew-words.ts';
import { useCrew } from './use-crew.ts';

/** Requests to answer, everybody this user sails with, and the invitations and links they made. */
export function CrewSurface({ userId, origin }: { userId: string; origin: string }) {
  const { view, refusals, busy, ...crew } = useCrew(userId);
  // No view yet means loading; a failed read comes as a view whose part has the kind `unknown`.
  if (!view) {
    return (
      <p className={styles.note} aria-busy="true">
        {WORDS.loading}
      </p>
    );
  }
  const { connections, invites } = view;
  // Shared by both invite sections, so they judge expiry by the same `now`, taken anew at each
  // render.
  const tokens = {
    origin,
    now: new Date(),
    busy,
    onMake: crew.make,
    onCancel: crew.cancel,
  };
  // `refusals.roster` goes to the requests and the roster alike, so it is still seen in the roster
  // when no request is left.
  return (
    <div className={styles.surface}>
      {connections.kind === 'unknown' ? (
        <CrewUnreadable
          text={unreadableText(connections.reason, WORDS.connectionsUnreadable)}
          onRetry={crew.reload}
        />
      ) : (
        <>
          {connections.stale && (
            <p role="status" className={styles.note}>
              {WORDS.stale}
            </p>
          )}
          <CrewRequests
            requests={pendingRequests(connections.value)}
            onAccept={crew.accept}
            onDecline={crew.decline}
            busy={busy}
            refusal={refusals.roster}
          />
          <CrewRoster
            connections={rosterConnections(connections.value)}
            onWithdraw={crew.withdraw}
            busy={busy}
            refusal={refusals.roster}
          />
        </>
      )}
      {invites.kind === 'unknown' ? (
        <CrewUnreadable
          text={unreadableText(invites.reason, WORDS.invitesUnreadable)}
          onRetry={crew.reload}
        />
      ) : (
        <>
          <CrewInvitations invites={invites.value} refusal={refusals.crew} {...tokens} />
          <CrewReferrals invites={invites.value} refusal={refusals.referral} {...tokens} />
        </>
      )}
    </div>
  );
}

/**
 * Stands in for whichever half could not be read; both halves retry with the same `reload`.
 */
const CrewUnreadable = ({ text, onRetry }: { text: string; onRetry(): void }) => (
  <div className={styles.unreadable}>
    <Alert>{text}</Alert>
    <Button look="outline" onClick={onRetry}>
      {WORDS.again}
    </Button>
  </div>
);

/**
 * Two reasons have words of their own for both halves; any other gets the text of the half that
 * failed.
 */
const unreadableText = (reason: UnknownReason, otherwise: string): string =>
  reason === 'unconfigured'
    ? WORDS.unconfigured
    : reason === 'signed-out'
      ? WORDS.signedOut
      : otherwise;
