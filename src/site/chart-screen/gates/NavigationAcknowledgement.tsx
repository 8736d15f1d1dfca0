import { type ReactNode, useEffect, useRef, useState } from 'react';
import { SignOut } from '../../account/SignOut.tsx';
import { readAcknowledgement, recordAcknowledgement } from '../../auth/acknowledgement.ts';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { Button } from '../../ui/Button.tsx';
import { LoadingScreen, WAITS } from '../loading/LoadingScreen.tsx';
import { ACKNOWLEDGEMENT_WORDS as WORDS } from './acknowledgement-words.ts';
import { GateDialog } from './GateDialog.tsx';

/** Lets those through who have put on record that the chart is not for navigation. */
export function NavigationAcknowledgement({ children }: { children: ReactNode }) {
  const { user, session, signOut } = useMirlAuth();
  const { answer, accept } = useAcknowledgement(user?.id ?? null, session !== null);
  const [recording, setRecording] = useState(false);
  const [error, setError] = useState<string | null>(null);
  if (answer === 'yes') return children;
  if (answer === 'pending') return <LoadingScreen waitingOn={WAITS.acknowledgement} />;

  const confirm = async () => {
    if (!user) return;
    setRecording(true);
    setError(null);
    const failure = await recordAcknowledgement(user.id, user.email ?? null);
    setRecording(false);
    if (failure === null) accept();
    else setError(failure);
  };
  return (
    <GateDialog
      title={WORDS.title}
      error={error}
      footer={
        <>
          <Button disabled={recording} onClick={confirm}>
            {recording ? WORDS.recording : WORDS.confirm}
          </Button>
          {user && <SignOut user={user} signOut={signOut} label={WORDS.signOut} />}
        </>
      }
    >
      <p>{withStress(WORDS.intro)}</p>
      {WORDS.sections.map((section) => (
        <section key={section.heading}>
          <h2>{section.heading}</h2>
          <p>{withStress(section.text)}</p>
        </section>
      ))}
      <p>
        Pressing the button below records that you have read and understood this, and that you
        accept the{' '}
        <a href="/terms" target="_blank" rel="noreferrer">
          Terms
        </a>{' '}
        and the{' '}
        <a href="/privacy" target="_blank" rel="noreferrer">
          Privacy Policy
        </a>
        . We keep the date you did so.
      </p>
      {answer === 'unknown' && <p>{WORDS.couldNotCheck}</p>}
    </GateDialog>
  );
}

type Answer = 'pending' | 'yes' | 'no' | 'unknown';

function useAcknowledgement(userId: string | null, hasSession: boolean) {
  const [answer, setAnswer] = useState<Answer>('pending');
  const lastRead = useRef(0);
  const wasLost = useRef(false);

  useEffect(() => {
    if (!hasSession) wasLost.current = true;
    if (!userId) return;
    const isReturn = hasSession && wasLost.current;
    if (hasSession) wasLost.current = false;
    lastRead.current += 1;
    const read = lastRead.current;
    void readAcknowledgement(userId).then((known) => {
      if (read !== lastRead.current) return;
      if (known !== null) setAnswer(known ? 'yes' : 'no');
      // Somebody whom the chart already let in keeps it while nobody can be asked.
      else if (!isReturn) setAnswer((before) => (before === 'yes' ? before : 'unknown'));
    });
    return () => {
      lastRead.current += 1;
    };
  }, [userId, hasSession]);
  return { answer, accept: () => setAnswer('yes') };
}

/** Text between two asterisks is stressed. */
const withStress = (text: string): ReactNode[] =>
  text
    .split('**')
    .map((piece, index) => (index % 2 === 1 ? <strong key={piece}>{piece}</strong> : piece));
