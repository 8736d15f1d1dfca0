import type { ReactNode } from 'react';
import { useMediaQuery } from '../../ui/use-media-query.ts';
import styles from './Drawing.module.css';

/**
 * A drawing that explains something, read out as its title. Its lettering would be too small on a
 * phone: there it keeps its size and scrolls in its box.
 */
export function Drawing({
  id,
  title,
  height = 250,
  children,
}: {
  id: string;
  title: string;
  height?: number;
  children: ReactNode;
}) {
  const scrolls = useMediaQuery('(max-width: 43rem)');
  return (
    <div className={styles.box} tabIndex={scrolls ? 0 : undefined}>
      <svg
        role="img"
        aria-labelledby={id}
        viewBox={`0 0 640 ${height}`}
        className={styles.drawing}
        fill="none"
      >
        <title id={id}>{title}</title>
        {children}
      </svg>
    </div>
  );
}

interface LabelProps {
  x: number;
  y: number;
  /** Where the text stands to its point. */
  at?: 'start' | 'middle' | 'end';
  look?: 'accent' | 'warning' | 'quiet';
  size?: number;
  children: ReactNode;
}

export const Label = ({ x, y, at = 'start', look, size = 11, children }: LabelProps) => (
  <text x={x} y={y} textAnchor={at} fontSize={size} className={styles.label} data-look={look}>
    {children}
  </text>
);

/** The lines of a drawing, by what they mean. */
export const LINES = {
  plain: styles.plain,
  faint: styles.faint,
  accent: styles.accent,
  warning: styles.warning,
  tint: styles.tint,
  dot: styles.dot,
  ground: styles.ground,
} as const;
