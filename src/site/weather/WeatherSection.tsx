import { type ReactNode, useId } from 'react';
import styles from './weather.module.css';
import type { WeatherNoticeWords } from './weather-words.ts';

/** One part of the panel, and below it what always has to be said of it. */
export function WeatherSection({
  heading,
  note,
  children,
}: {
  heading: string;
  note: string;
  children: ReactNode;
}) {
  const id = useId();
  return (
    <section aria-labelledby={id} className={styles.section}>
      <h3 id={id} className={styles.heading}>
        {heading}
      </h3>
      {children}
      <p className={styles.note}>{note}</p>
    </section>
  );
}

/** Why there is nothing to show: never a word about the sea. */
export const WeatherNotice = ({
  headline,
  body,
  children,
}: WeatherNoticeWords & { children?: ReactNode }) => (
  <div role="status" className={styles.notice}>
    <h4>{headline}</h4>
    <p>{body}</p>
    {children}
  </div>
);

/** How old the data are, or that newer ones are on their way. */
export const AgeLine = ({
  loading,
  stale,
  children,
}: {
  /** What is said while newer data are on their way. */
  loading: string | null;
  stale: boolean;
  children?: ReactNode;
}) => (
  <p
    role={loading === null ? undefined : 'status'}
    className={styles.age}
    data-stale={(loading === null && stale) || undefined}
  >
    {loading ?? children}
  </p>
);

export const Eyebrow = ({ children }: { children: ReactNode }) => (
  <h4 className={styles.eyebrow}>{children}</h4>
);
