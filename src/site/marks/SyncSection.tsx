import { useChartScreen } from '../chart-frame/chart-screen.ts';
import type { RecordSyncState } from '../sync/record-sync.ts';
import { Button, buttonClass } from '../ui/Button.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import styles from './panels.module.css';
import type { SavedRecords } from './saved-list.ts';
import { SYNC_SECTION_WORDS as WORDS } from './sync-words.ts';

/** Where marks or routes live, and whether they reach the account. */
export function SyncSection({
  saved: { syncState: state, unsyncedCount, heldConflictIds },
  sentences,
  switchId,
  onCheck,
}: {
  saved: Pick<SavedRecords<unknown>, 'syncState' | 'unsyncedCount' | 'heldConflictIds'>;
  sentences: Readonly<Record<RecordSyncState, string>>;
  /** The card of its switch on the account's page. */
  switchId: string;
  onCheck(): Promise<void>;
}) {
  const page = `/account#${switchId}`;
  const { goToPage } = useChartScreen();
  return (
    <section className={styles.section}>
      <h3 className={styles.eyebrow}>{WORDS.head}</h3>
      <p>{sentences[state]}</p>
      <p role="status">{unsyncedCount > 0 && WORDS.unsynced(unsyncedCount)}</p>
      {heldConflictIds.length > 0 && <p>{WORDS.held(heldConflictIds.length)}</p>}
      {(state === 'unreadable' || state === 'failed') && (
        <Button look="outline" aria-label={WORDS.checkName} onClick={() => void onCheck()}>
          {WORDS.check}
        </Button>
      )}
      {state !== 'unavailable' && (
        <a
          className={buttonClass('plain')}
          href={page}
          onClick={(event) => {
            if (event.metaKey || event.ctrlKey || event.shiftKey) return;
            event.preventDefault();
            goToPage(page);
          }}
        >
          <SfIcon name="person.crop.circle" size={16} />
          {WORDS.manage}
        </a>
      )}
    </section>
  );
}
