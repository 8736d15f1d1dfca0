import { type ComponentProps, type ReactNode, useId } from 'react';
import { classes } from './classes.ts';
import styles from './Field.module.css';

/** A label with its hint above whatever takes the value; the control gets the label's id. */
export function Field({
  label,
  hint,
  note,
  children,
}: {
  label: string;
  /** A short hint beside the label. */
  hint?: ReactNode;
  /** A sentence under the label. */
  note?: ReactNode;
  children: (id: string) => ReactNode;
}) {
  const id = useId();
  return (
    <div className={styles.field}>
      <div className={styles.head}>
        <label className={styles.label} htmlFor={id}>
          {label}
        </label>
        {hint && <span className={styles.hint}>{hint}</span>}
      </div>
      {note && <p className={styles.hint}>{note}</p>}
      {children(id)}
    </div>
  );
}

/** A text input; `end` stands inside its frame, at the end (a `FieldButton`). */
export function TextInput({ end, ...rest }: ComponentProps<'input'> & { end?: ReactNode }) {
  return (
    <span className={styles.frame}>
      <input className={classes(styles.input, Boolean(end) && styles.hasEnd)} {...rest} />
      {end}
    </span>
  );
}

export function Select(props: ComponentProps<'select'>) {
  return <select className={classes(styles.input, styles.select)} {...props} />;
}

export function TextArea(props: ComponentProps<'textarea'>) {
  return <textarea className={styles.input} {...props} />;
}

export function FieldButton(props: ComponentProps<'button'>) {
  return <button type="button" className={styles.end} {...props} />;
}
