import { type ReactNode, useEffect, useId, useRef } from 'react';
import { LogoMark } from '../../ui/BrandMarks.tsx';
import styles from './GateDialog.module.css';

/** A full-window step on the way to the chart, with its buttons always in reach. */
export function GateDialog({
  title,
  tag,
  eyebrow,
  error,
  footer,
  children,
}: {
  title: string;
  tag?: string;
  eyebrow?: string;
  error?: string | null;
  footer: ReactNode;
  children: ReactNode;
}) {
  const id = useId();
  const heading = useRef<HTMLHeadingElement>(null);
  // Whoever can't see hears that a question waits, and begins at its head.
  useEffect(() => heading.current?.focus(), []);
  return (
    <div className={styles.window} role="dialog" aria-modal="true" aria-labelledby={id}>
      <div className={styles.scroll}>
        <div className={styles.content}>
          <LogoMark size={32} />
          {eyebrow && <p className={styles.eyebrow}>{eyebrow}</p>}
          <h1 id={id} ref={heading} tabIndex={-1}>
            {title}
            {tag && <span className={styles.tag}>{tag}</span>}
          </h1>
          {children}
        </div>
      </div>
      <footer className={styles.footer}>
        <div className={styles.buttons}>
          {error && (
            <p role="alert" className={styles.error}>
              {error}
            </p>
          )}
          {footer}
        </div>
      </footer>
    </div>
  );
}
