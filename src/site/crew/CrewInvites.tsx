/*
 * Shows crew invitations and referral links, with the means to make, copy and cancel them. Both
 * exported sections go through `TokenSection`, which picks its own kind out of the mixed list and
 * gives each record to an `InviteRow`. Records are not changed here: making and cancelling go up
 * through the callbacks, and the rows follow the `invites`, `now` and `busy` that come down.
 */
import type { ReactNode } from 'react';
import { Button } from '../ui/Button.tsx';
import { classes } from '../ui/classes.ts';
import { Alert } from '../ui/Message.tsx';
import { CrewSection } from './CrewSection.tsx';
import styles from './crew.module.css';
import { type CrewInviteRecord, inviteIsLive } from './crew-records.ts';
import { groupInviteToken, type InviteKind, inviteUrl } from './crew-token.ts';
import { INVITE_WORDS, inviteStanding, TOKEN_WORDS } from './crew-words.ts';
import { useCopied } from './use-copied.ts';

interface InvitesProps {
  /** Invites of both kinds; each section shows its own. */
  invites: readonly CrewInviteRecord[];
  /** The site on which links are opened. */
  origin: string;
  /**
   * Every row is judged against this one moment, which moves on only when the parent passes a new
   * one.
   */
  now: Date;
  onMake(kind: InviteKind): void;
  onCancel(kind: InviteKind, id: string): void;
  /**
   * Mixes two sorts of key: a kind such as `crew` disables that section's make button, an invite's
   * id disables the cancel button of its row.
   */
  busy: readonly string[];
}

/** Invitations to be recorded as crew: for one person each, and for two weeks. */
export const CrewInvitations = (props: InvitesProps & { refusal: string | undefined }) => (
  <TokenSection kind="crew" {...props} />
);

/** Links that pass the application on and connect nobody. */
export const CrewReferrals = (props: InvitesProps & { refusal: string | undefined }) => (
  <TokenSection kind="referral" {...props}>
    {!props.invites.some((invite) => invite.kind === 'referral' && invite.revokedAt === null) && (
      <p>{INVITE_WORDS.noReferral}</p>
    )}
  </TokenSection>
);

/**
 * `children` stand below the list. The referral section uses them for its note, which appears when
 * no unrevoked referral exists, so it can stand under a list of revoked ones.
 */
function TokenSection({
  kind,
  invites,
  origin,
  now,
  onMake,
  onCancel,
  busy,
  refusal,
  children,
}: InvitesProps & { kind: InviteKind; refusal: string | undefined; children?: ReactNode }) {
  const words = TOKEN_WORDS[kind];
  const own = invites.filter((invite) => invite.kind === kind);
  return (
    <CrewSection heading={words.heading}>
      {words.notes.map((note) => (
        <p key={note} className={styles.note}>
          {note}
        </p>
      ))}
      <Alert>{refusal}</Alert>
      <Button disabled={busy.includes(kind)} onClick={() => onMake(kind)}>
        {words.make}
      </Button>
      {own.length > 0 && (
        <ul className={styles.rows}>
          {own.map((invite) => (
            <InviteRow
              key={invite.id}
              invite={invite}
              origin={origin}
              now={now}
              isBusy={busy.includes(invite.id)}
              onCancel={() => onCancel(kind, invite.id)}
            />
          ))}
        </ul>
      )}
      {children}
    </CrewSection>
  );
}

function InviteRow({
  invite,
  origin,
  now,
  isBusy,
  onCancel,
}: {
  invite: CrewInviteRecord;
  origin: string;
  now: Date;
  isBusy: boolean;
  onCancel(): void;
}) {
  // One value serves both copy buttons, so at most one of them reads as copied.
  const { copied, copy } = useCopied<'link' | 'code'>();
  // `revokedAt` alone decides on the cancel button. An invite that is no longer live but was not
  // revoked loses its link and copy buttons and can still be cancelled.
  const { kind, token, claimedAt, revokedAt } = invite;
  const isLive = inviteIsLive(invite, now);
  // Null for a referral, which removes both the code and its copy button. A crew code stays
  // visible after the invite is spent, only without the button.
  const code = kind === 'crew' ? groupInviteToken(token) : null;
  // Built from the token as stored, not from the grouped form meant for reading.
  const link = inviteUrl(origin, token, kind);
  return (
    <li className={classes(styles.row, !isLive && styles.spent)}>
      {code && <code className={styles.code}>{code}</code>}
      <span className={styles.standing}>{inviteStanding(invite, now)}</span>
      {kind === 'referral' && claimedAt !== null && (
        <span className={styles.standing}>{INVITE_WORDS.opened}</span>
      )}
      {isLive && <span className={styles.link}>{link}</span>}
      <div className={styles.actions}>
        {isLive && (
          <Button look="outline" onClick={() => copy('link', link)}>
            {copied === 'link' ? INVITE_WORDS.copied : INVITE_WORDS.link}
          </Button>
        )}
        {isLive && code && (
          <Button look="outline" onClick={() => copy('code', code)}>
            {copied === 'code' ? INVITE_WORDS.copied : INVITE_WORDS.code}
          </Button>
        )}
        {revokedAt === null && (
          <Button look="plain" disabled={isBusy} onClick={onCancel}>
            {TOKEN_WORDS[kind].cancel}
          </Button>
        )}
      </div>
    </li>
  );
}
