import { useEffect, useState } from 'react';
import { withinMs } from '../../lib/within-ms.ts';
import type { AccountUser } from '../auth/session-reach.ts';
import { onLineMaybeBack } from '../device/line-back.ts';
import { Button } from '../ui/Button.tsx';
import { Question } from '../ui/Question.tsx';
import { ACCOUNT_WORDS, ACCOUNT_DATA_WORDS as DATA } from './account-words.ts';

/** Nobody waits longer for a line that is dead. */
const SEND_WAIT_MS = 3_000;

/** Says what goes with the sign-out before it does. */
export function SignOut({
  user,
  signOut,
  label = ACCOUNT_WORDS.signOut,
}: {
  user: AccountUser;
  signOut: () => Promise<void>;
  label?: string;
}) {
  const { id: userId } = user;
  const [isAsked, ask] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const losesAnswer = useWaitingAnswer(userId, isAsked);
  if (!isAsked) {
    return (
      <Button look="outline" disabled={isLeaving} onClick={() => ask(true)}>
        {label}
      </Button>
    );
  }
  return (
    <Question
      title={ACCOUNT_WORDS.signOut}
      keep={DATA.signOutCancel}
      act={DATA.signOutConfirm}
      onKeep={() => ask(false)}
      onAct={() => {
        ask(false);
        setLeaving(true);
        void signOut().finally(() => setLeaving(false));
      }}
    >
      {losesAnswer && (
        <p role="alert">
          <strong>{DATA.signOutLosesAnswer}</strong>
        </p>
      )}
      {DATA.signOutWarning().map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      {providersOf(user).includes('google') && <p>{DATA.signOutGoogleNote}</p>}
    </Question>
  );
}

function providersOf({ app_metadata: about = {} }: AccountUser): unknown[] {
  return [about.provider, ...(Array.isArray(about.providers) ? about.providers : [])];
}

/** Whether an answer about crew would be lost now. While the question stands, it is sent if it can be. */
function useWaitingAnswer(userId: string, isAsked: boolean): boolean {
  const [isWaiting, setWaiting] = useState(false);
  useEffect(() => {
    if (!isAsked) return;
    let isGone = false;
    const look = async () => {
      const isLeft = await sendAnswers(userId);
      if (!isGone) setWaiting(isLeft);
    };
    void look();
    const end = onLineMaybeBack(look);
    return () => {
      isGone = true;
      end();
    };
  }, [userId, isAsked]);
  return isWaiting;
}

/** Sends what is waiting, and answers whether something still is. */
async function sendAnswers(userId: string): Promise<boolean> {
  try {
    const { deliverDecisions, hasCrewAnswers } = await import('./undelivered.ts');
    if (!(await hasCrewAnswers(userId))) return false;
    const sending = deliverDecisions(userId).catch(() => undefined);
    await withinMs(SEND_WAIT_MS, sending, () => undefined);
    return await hasCrewAnswers(userId);
  } catch {
    return false;
  }
}
