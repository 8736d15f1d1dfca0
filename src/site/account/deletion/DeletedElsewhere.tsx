import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useMirlAuth } from '../../auth/MirlAuthContext.tsx';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { Dialog } from '../../ui/Dialog.tsx';
import { Alert, Notice } from '../../ui/Message.tsx';
import styles from '../Account.module.css';
import { LEFT_RECORDS, DELETED_ELSEWHERE as WORDS } from '../account-words.ts';
import { type LeftRecords, removeLeftRecords } from './left-records.ts';

/** The last moment at which this page knows whose records these are: they can still be saved. */
export function DeletedElsewhere({ left, onClose }: { left: LeftRecords; onClose(): void }) {
  const { user, endSession } = useMirlAuth();
  const [said, say] = useState<string | null>(null);
  // The chart goes with the sign-in, and with it the place of its questions.
  const { pathname } = useLocation();
  const [page, setPage] = useState(pathname);
  useEffect(() => setPage(pathname), [pathname]);
  const save = async () => {
    try {
      const { saveAllAsGpx } = await import('../../routes/gpx-exchange.ts');
      for (const userId of left.userIds) await saveAllAsGpx(hostPlatform, userId, WORDS.fileTitle);
      say(WORDS.saved);
    } catch {
      say(WORDS.failed);
    }
  };
  const remove = async () => {
    if (await removeLeftRecords(hostPlatform, left, user ? endSession : undefined)) onClose();
    else say(LEFT_RECORDS.failed);
  };
  const Answer = said === WORDS.saved ? Notice : Alert;
  return (
    <Dialog
      key={page}
      title={WORDS.title}
      actions={
        <>
          <Button onClick={() => void save()}>{WORDS.save}</Button>
          <Button look="outline" onClick={() => void remove()}>
            {WORDS.remove}
          </Button>
          <Button look="plain" onClick={onClose}>
            {WORDS.close}
          </Button>
        </>
      }
      onClose={onClose}
    >
      <div className={styles.left}>
        <p>{WORDS.note(left.what)}</p>
        <Answer>{said}</Answer>
      </div>
    </Dialog>
  );
}
