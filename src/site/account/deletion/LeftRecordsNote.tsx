import { useEffect, useState } from 'react';
import { onRecordChange } from '../../records/record-changes.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { Alert } from '../../ui/Message.tsx';
import { Question } from '../../ui/Question.tsx';
import styles from '../Account.module.css';
import { LEFT_RECORDS as WORDS } from '../account-words.ts';
import { findLeftRecords, type LeftRecords, removeLeftRecords } from './left-records.ts';

/** Says to whoever signs in what an earlier account has left here. Nothing of it is shown or handed out. */
export function LeftRecordsNote() {
  const [left, setLeft] = useState<LeftRecords | null>(null);
  const [step, setStep] = useState<'told' | 'asked' | 'removing' | 'failed'>('told');
  useEffect(() => {
    const look = () => void findLeftRecords(hostPlatform).then(setLeft, () => undefined);
    look();
    return onRecordChange(look);
  }, []);
  if (!left) return null;
  if (step === 'failed') return <Alert>{WORDS.failed}</Alert>;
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
