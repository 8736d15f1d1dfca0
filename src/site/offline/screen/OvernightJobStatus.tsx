/*
 * Shows where one overnight job stands and offers the steps that fit its phase. Nothing is held
 * here: pause and resume go to the bridge, and the answer goes to storeOvernightResult, while the
 * display depends on the job and snapshot passed in. Without a bridge the words remain and the
 * buttons go.
 */
import type { OvernightBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import type {
  OvernightPageJob,
  OvernightPageSnapshot,
} from '../../../desktop-bridge/overnight-jobs.ts';
import { isWaiting } from '../../../desktop-bridge/overnight-jobs.ts';
import { Button } from '../../ui/Button.tsx';
import { overnightSentence } from '../offline-sentences.ts';
import { OFFLINE_CHARTS } from '../offline-words.ts';
import { removeFromQueue } from '../overnight/cancel-overnight.ts';
import { storeOvernightResult } from '../overnight/overnight-snapshots.ts';
import styles from './offline-regions.module.css';

const WORDS = OFFLINE_CHARTS.overnight;

/** A region that the application downloads by itself: where it stands, and how to steer it. */
export function OvernightJobStatus({
  job,
  isOneOfSeveral,
  snapshot,
  bridge,
}: {
  job: OvernightPageJob;
  /** Whether the choice has several downloads, so that each must say which part it is. */
  isOneOfSeveral: boolean;
  snapshot: OvernightPageSnapshot;
  bridge: OvernightBridge | null;
}) {
  const { id, phase, note } = job;
  // Makes the click handler for either call. On a null bridge the optional call skips the whole
  // chain, the storing included.
  const steer = (name: 'pause' | 'resume') => () =>
    void bridge?.[name](id).then(storeOvernightResult);
  // Downloading or waiting can be paused; paused and failed both resume, under different words.
  // Cancelling is offered in every phase but checking. The note shows for a job that waits, unless
  // it is merely queued.
  return (
    <div className={styles.state}>
      {isOneOfSeveral && <small className={styles.id}>{job.bundle}</small>}
      {isWaiting(job) && phase !== 'queued' && note && <p className={styles.note}>{note}</p>}
      <p role="status">{overnightSentence(job, snapshot)}</p>
      {phase === 'downloading' && <p className={styles.note}>{WORDS.awake}</p>}
      {bridge && (
        <div className={styles.actions}>
          {(phase === 'downloading' || isWaiting(job)) && (
            <Button look="outline" onClick={steer('pause')}>
              {WORDS.pauseAction}
            </Button>
          )}
          {(phase === 'paused' || phase === 'failed') && (
            <Button look="outline" onClick={steer('resume')}>
              {phase === 'paused' ? WORDS.resumeAction : WORDS.retryAction}
            </Button>
          )}
          {phase !== 'checking' && (
            <Button look="plain" onClick={() => void removeFromQueue(job, bridge)}>
              {WORDS.cancelAction}
            </Button>
          )}
        </div>
      )}
    </div>
  );
}
