import { useChartScreen } from '../chart-frame/chart-screen.ts';
import type { RecordSyncState } from '../sync/record-sync.ts';
import { Button, buttonClass } from '../ui/Button.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import styles from './panels.module.css';
import { SYNC_SECTION_WORDS as WORDS } from './sync-words.ts';

const ACCOUNT_PAGE = '/account';

/** Where marks or routes live, and whether they reach the account. */
export function SyncSection({
  state,
  sentences,
  unsyncedCount,
  heldCount,
  onReload = () => location.reload(),
}: {
  state: RecordSyncState;
  sentences: Readonly<Record<RecordSyncState, string>>;
  unsyncedCount: number;
  heldCount: number;
  onReload?(): void;
}) {
  const { goToPage } = useChartScreen();
  return (
    <section className={styles.section}>
      <h3 className={styles.eyebrow}>{WORDS.head}</h3>
      <p>{sentences[state]}</p>
      <p role="status">{unsyncedCount > 0 && WORDS.unsynced(unsyncedCount)}</p>
      {heldCount > 0 && <p>{WORDS.held(heldCount)}</p>}
      {state === 'unreadable' && (
        <div className={styles.section}>
          <p>{WORDS.reloadReason}</p>
          <Button look="outline" aria-label={WORDS.reloadName} onClick={onReload}>
            {WORDS.reload}
          </Button>
        </div>
      )}
      {state !== 'unavailable' && (
        <a
          className={buttonClass('plain')}
          href={ACCOUNT_PAGE}
          onClick={(event) => {
            if (event.metaKey || event.ctrlKey || event.shiftKey) return;
            event.preventDefault();
            goToPage(ACCOUNT_PAGE);
          }}
        >
          <SfIcon name="person.crop.circle" size={16} />
          {WORDS.manage}
        </a>
      )}
    </section>
  );
}
