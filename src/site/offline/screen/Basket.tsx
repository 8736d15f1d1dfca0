/*
 * Shows the sum of the picked regions beside the remaining budget and offers the download. The
 * figures arrive ready made through the props; the component only decides which sentences appear
 * and whether the button can be used.
 */
import { Button } from '../../ui/Button.tsx';
import { type BasketTotals, overBudget } from '../choices/selection.ts';
import { OFFLINE_CHARTS } from '../offline-words.ts';
import styles from './offline-regions.module.css';

const WORDS = OFFLINE_CHARTS.picker;

/** What is picked, against what the account may still download. */
export function Basket({
  names,
  totals,
  budget,
  onDownload,
}: {
  /** Of what is picked: its rows may be out of sight. */
  names: readonly string[];
  totals: BasketTotals;
  /**
   * Null when it isn't known; a sentence saying so then replaces the figure.
   */
  budget: number | null;
  onDownload(): void;
}) {
  const { count, bytes, unsized } = totals;
  // Regions without a known size are counted and named but not offered: of three picked with one
  // unsized, the button speaks of two, and with none left it is disabled.
  const sized = count - unsized.length;
  const isOver = overBudget(bytes, budget);
  return (
    <section className={styles.basket} data-testid="offline.basket">
      <div role="status">
        <p className={styles.figures}>
          <strong>{WORDS.totals(count, bytes)}</strong>
        </p>
        {names.length > 0 && <p className={styles.picked}>{names.join(', ')}</p>}
        <p className={isOver ? styles.failure : styles.note}>
          {budget === null && WORDS.budgetUnknown}
          {budget !== null && (isOver ? WORDS.overBudget(bytes, budget) : WORDS.budgetLine(budget))}
        </p>
        {unsized.length > 0 && (
          <p className={styles.note}>{WORDS.unsized(unsized.map(({ name, id }) => name ?? id))}</p>
        )}
      </div>
      <Button wide disabled={sized === 0 || isOver} onClick={onDownload}>
        {WORDS.downloadSelected(sized)}
      </Button>
    </section>
  );
}
