/*
 * Lists the packs that stand apart from the offered choices, each region with its total size and
 * the Actions of ChoiceState. No children are passed to Actions, so removal is the one thing on
 * offer, after the same question as elsewhere. The line about withdrawn charts needs a known
 * catalogue, since without one nobody can tell whether they are still offered.
 */
import { formatBytes } from '../../../lib/format-bytes.ts';
import type { DownloadState } from '../choices/choice-status.ts';
import { bytesAboard, type RegionApart } from '../choices/packs-apart.ts';
import { OFFLINE_CHARTS as WORDS } from '../offline-words.ts';
import { Actions } from './ChoiceState.tsx';
import styles from './offline-regions.module.css';

/** Charts that lie on the device beside what the catalogue tells of, each with its way out. */
export function PacksApart({
  regions,
  device,
  isListed,
}: {
  regions: readonly RegionApart[];
  device: DownloadState;
  /** The catalogue is known, and these aren't in it. */
  isListed: boolean;
}) {
  return (
    <section className={styles.section}>
      <div className={styles.bar}>
        <h4>{WORDS.readyLabel}</h4>
      </div>
      {isListed && <p className={styles.note}>{WORDS.withdrawn}</p>}
      <ul className={styles.list}>
        {regions.map(({ id, name, packs }) => {
          // A region without a name is taken as a whole producer: the id ENC gives All of ENC. The
          // same label goes into the question before removal.
          const label = name ?? WORDS.picker.allOf(id);
          return (
            <li key={id} className={styles.row} data-aboard={id}>
              <div className={styles.head}>
                <strong>{label}</strong>
                <span className={styles.figures}>{formatBytes(bytesAboard(packs))}</span>
              </div>
              <small className={styles.id}>{id}</small>
              <Actions label={label} packs={packs} device={device} />
            </li>
          );
        })}
      </ul>
    </section>
  );
}
