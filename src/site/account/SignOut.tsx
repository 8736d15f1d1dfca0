/*
 * Asks before it signs out, and names what would be lost. The button opens the question, and the
 * open question sets useLosses to work: it looks for undelivered records, tries to send them, and
 * looks again. Confirming closes the question and runs the signOut that the caller handed in.
 */
import { useEffect, useState } from 'react';
import type { AccountUser } from '../auth/session-reach.ts';
import { onLineMaybeBack } from '../device/line-back.ts';
import { Button } from '../ui/Button.tsx';
import { loadAhead } from '../ui/loaded-later.tsx';
import { Question } from '../ui/Question.tsx';
import { ACCOUNT_WORDS, ACCOUNT_DATA_WORDS as DATA } from './account-words.ts';

/**
 * Shared by the early load and by useLosses, so the module fetched ahead is the one that the
 * question later uses, even offline.
 */
const loadLosses = () => import('./undelivered.ts');
// There is most to lose where there is no line.
loadAhead(loadLosses);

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
  // Keeps the button disabled while a sign-out runs, so that a second one can't be started
  // meanwhile.
  const [isLeaving, setLeaving] = useState(false);
  // Called before the early return, as a hook must be; it does nothing until the question is open.
  const losses = useLosses(userId, isAsked);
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
        // Runs on failure too, so the button can be used again if the sign-out didn't succeed.
        void signOut().finally(() => setLeaving(false));
      }}
    >
      {losses.map((loss) => (
        <p key={loss} role="alert">
          <strong>{loss}</strong>
        </p>
      ))}
      {DATA.signOutWarning().map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      {providersOf(user).includes('google') && <p>{DATA.signOutGoogleNote}</p>}
    </Question>
  );
}

/**
 * Joins the main provider with the list of linked ones, since either may name Google: "email" with
 * ["email", "google"] gives all three entries. A list that isn't an array is passed over.
 */
function providersOf({ app_metadata: about = {} }: AccountUser): unknown[] {
  return [about.provider, ...(Array.isArray(about.providers) ? about.providers : [])];
}

/** What would be lost now, in sentences. While the question stands, it is sent if it can be. */
function useLosses(userId: string, isAsked: boolean): readonly string[] {
  const [losses, setLosses] = useState<readonly string[]>([]);
  useEffect(() => {
    if (!isAsked) return;
    // Set when the question closes or the user changes, so that an answer arriving late isn't
    // shown for the wrong moment or person.
    let isGone = false;
    const look = async () => {
      const { deliverAll, lostBySignOut } = await loadLosses();
      // Shows the present losses and tells whether there are any.
      const say = async () => {
        const lost = await lostBySignOut(userId);
        if (!isGone) setLosses(lost);
        return lost.length > 0;
      };
      // The losses are on screen before any sending starts, which may be slow; with none, nothing
      // is sent.
      if (!(await say())) return;
      await deliverAll(userId);
      // Looks again, so that what was delivered disappears from the warning.
      await say();
    };
    // A failed attempt leaves the last known losses standing until the next one.
    const lookAgain = () => void look().catch(() => undefined);
    lookAgain();
    const end = onLineMaybeBack(lookAgain);
    return () => {
      isGone = true;
      end();
    };
  }, [userId, isAsked]);
  return losses;
}
