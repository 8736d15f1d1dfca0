import { useState } from 'react';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { Dialog } from '../../ui/Dialog.tsx';
import { Notice } from '../../ui/Message.tsx';
import styles from '../Account.module.css';
import { DELETED_ELSEWHERE as WORDS } from '../account-words.ts';
import { type LeftRecords, removeLeftRecords } from './left-records.ts';

/** The last moment at which this page knows whose records these are: they can still be saved. */
export function DeletedElsewhere({ left, onClose }: { left: LeftRecords; onClose(): void }) {
  const [said, say] = useState<string | null>(null);
  const save = async () => {
    try {
      const { saveAllAsGpx } = await import('../../routes/gpx-exchange.ts');
      for (const userId of left.userIds) await saveAllAsGpx(hostPlatform, userId, WORDS.fileTitle);
      say(WORDS.saved);
    } catch {
      say(WORDS.failed);
    }
  };
  return (
    <Dialog
      title={WORDS.title}
      actions={
        <>
          <Button onClick={() => void save()}>{WORDS.save}</Button>
          <Button
            look="outline"
            onClick={() => void removeLeftRecords(hostPlatform, left).then(onClose)}
          >
            {WORDS.remove}
          </Button>
        </>
      }
      onClose={onClose}
    >
      <div className={styles.left}>
        <p>{WORDS.note(left.what)}</p>
        <Notice>{said}</Notice>
      </div>
    </Dialog>
  );
}
