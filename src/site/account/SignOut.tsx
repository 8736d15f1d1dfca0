import { useState } from 'react';
import { Button } from '../ui/Button.tsx';
import { Question } from '../ui/Question.tsx';
import { ACCOUNT_WORDS, ACCOUNT_DATA_WORDS as DATA } from './account-words.ts';

/** Says what goes with the sign-out before it does. */
export function SignOut({
  usesGoogle,
  signOut,
}: {
  usesGoogle: boolean;
  signOut: () => Promise<void>;
}) {
  const [isAsked, ask] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  if (!isAsked) {
    return (
      <Button look="outline" disabled={isLeaving} onClick={() => ask(true)}>
        {ACCOUNT_WORDS.signOut}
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
      {DATA.signOutWarning().map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      {usesGoogle && <p>{DATA.signOutGoogleNote}</p>}
    </Question>
  );
}
