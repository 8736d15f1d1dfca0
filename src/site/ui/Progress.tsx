import styles from './Progress.module.css';

/** Work of unknown length; `label` says to assistive technology what is going on. */
export function Progress({ label }: { label: string }) {
  return (
    <div role="status" aria-label={label} className={styles.track}>
      <div className={styles.bar} />
    </div>
  );
}
