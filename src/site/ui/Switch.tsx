import { type ReactNode, useId } from 'react';
import styles from './Switch.module.css';

/** A setting that is on or off and takes effect at once. The whole row is the target. */
export function Switch({
  label,
  note,
  checked,
  disabled,
  onChange,
}: {
  label: string;
  note?: ReactNode;
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}) {
  const id = useId();
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-labelledby={id}
      aria-describedby={note ? `${id}note` : undefined}
      disabled={disabled}
      className={styles.switch}
      onClick={() => onChange(!checked)}
    >
      <span id={id}>{label}</span>
      <span className={styles.track} aria-hidden="true">
        <span className={styles.knob} />
      </span>
      {note && (
        <span id={`${id}note`} className={styles.note}>
          {note}
        </span>
      )}
    </button>
  );
}
