import { useState } from 'react';
import { Link } from 'react-router';
import { signInPathWithReturn } from '../../addresses/return-to.ts';
import type { MirlAuthContextValue } from '../../auth/MirlAuthContext.tsx';
import { Button, buttonClass } from '../../ui/Button.tsx';
import { ConfirmedAct } from './ConfirmedAct.tsx';
import type { AccountDeletionOutcome } from './deletion-runs.ts';
import { DELETION_FAILURES, DELETION_WORDS } from './deletion-words.ts';

const WORDS = DELETION_WORDS.account;

/** Deletes the account with everything, or says how. */
export function DeleteAccountSection({ auth }: { auth: MirlAuthContextValue }) {
  const { user, loading, signOut } = auth;
  const [outcome, setOutcome] = useState<AccountDeletionOutcome | null>(null);
  const [isWorking, setWorking] = useState(false);
  const run = async (userId: string) => {
    setWorking(true);
    const end = await deleteAccount(userId);
    if (end.kind === 'done') await signOut().catch(() => undefined);
    setOutcome(end);
    setWorking(false);
  };

  if (outcome?.kind === 'done') {
    return (
      <section role="status">
        <h2>{WORDS.deletedTitle}</h2>
        <p>{outcome.localFailed ? WORDS.deletedButNotHere : WORDS.deleted}</p>
      </section>
    );
  }
  if (outcome) {
    const { reason } = outcome;
    return (
      <section role="alert">
        <h2>{reason === 'unknown' ? WORDS.unknownTitle : WORDS.failedTitle}</h2>
        <p>{DELETION_FAILURES[reason]}</p>
        <Button onClick={() => setOutcome(null)}>{WORDS.again}</Button>
      </section>
    );
  }
  if (loading && !isWorking) return <section aria-busy="true" />;
  if (!user && !isWorking) {
    return (
      <section>
        <h2>{WORDS.howTitle}</h2>
        <p>{WORDS.how}</p>
        <Link to={signInPathWithReturn('/account/delete')} className={buttonClass('filled')}>
          {WORDS.signIn}
        </Link>
      </section>
    );
  }
  return (
    <section>
      <h2>{WORDS.heading}</h2>
      <p>{WORDS.instruction}</p>
      <ConfirmedAct
        // Another tab may have signed in somebody else since the word was typed.
        key={user?.id}
        user={user}
        words={WORDS}
        isWorking={isWorking}
        onAct={() => user && void run(user.id)}
      >
        <Link to="/account" className={buttonClass('plain')}>
          {WORDS.keep}
        </Link>
      </ConfirmedAct>
    </section>
  );
}

async function deleteAccount(userId: string): Promise<AccountDeletionOutcome> {
  try {
    const here = await import('./delete-here.ts');
    return await here.deleteAccount(userId);
  } catch (error) {
    // The code that deletes an account could not be loaded.
    console.warn('[account] the account could not be deleted', error);
    return { kind: 'failed', reason: 'unreachable' };
  }
}
