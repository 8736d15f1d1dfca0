import { useEffect, useState } from 'react';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { onRecordChange } from '../../records/record-changes.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { Alert } from '../../ui/Message.tsx';
import { Question } from '../../ui/Question.tsx';
import styles from '../Account.module.css';
import { LEFT_RECORDS as WORDS } from '../account-words.ts';
import { findLeftRecords, type LeftRecords, removeLeftRecords } from './left-records.ts';
import { isLeaving } from './unfinished-leavings.ts';

/** Says to whoever signs in what an earlier account has left here. Nothing of it is shown or handed out. */
export function LeftRecordsNote() {
  const { loading, user } = useMirlAuth();
  // Out of the service's reach, whoever is signed in comes to this page as well.
  const ownId = user?.id;
  const [left, setLeft] = useState<LeftRecords | null>(null);
  const [step, setStep] = useState<'told' | 'asked' | 'removing' | 'failed'>('told');
  useEffect(() => {
    if (loading) return;
    let isOver = false;
    const isStrangers = (userId: string) => userId !== ownId && !isLeaving(userId);
    const look = () =>
      void findLeftRecords(hostPlatform, isStrangers).then(
        (found) => isOver || setLeft(found),
        () => undefined,
      );
    look();
    const end = onRecordChange(look);
    return () => {
      isOver = true;
      end();
    };
  }, [loading, ownId]);
  if (step === 'failed') return <Alert>{WORDS.failed}</Alert>;
  if (loading || !left) return null;
  if (step === 'asked') {
    return (
      <Question
        title={WORDS.question}
        keep={WORDS.keep}
        act={WORDS.confirm}
        onKeep={() => setStep('told')}
        onAct={async () => {
          setStep('removing');
          if (!(await removeLeftRecords(hostPlatform, left))) setStep('failed');
        }}
      >
        {WORDS.questionNote}
      </Question>
    );
  }
  return (
    <aside className={styles.left}>
      <p>{WORDS.note(left.what)}</p>
      <Button look="plain" disabled={step === 'removing'} onClick={() => setStep('asked')}>
        {WORDS.remove}
      </Button>
    </aside>
  );
}
