import type { ReactNode } from 'react';
import { useMediaQuery } from '../../ui/use-media-query.ts';
import styles from './Drawing.module.css';

/** A page too narrow for a drawing's full width shows the same arranged anew, in letters of one size. */
export const useNarrowDrawing = (): boolean => useMediaQuery('(max-width: 43rem)');

/** A drawing that explains something, read out as its title. */
export function Drawing({
  id,
  title,
  isNarrow,
  height = 250,
  children,
}: {
  id: string;
  title: string;
  isNarrow: boolean;
  height?: number;
  children: ReactNode;
}) {
  return (
    <div className={styles.box}>
      <svg
        role="img"
        aria-labelledby={id}
        viewBox={`0 0 ${isNarrow ? 300 : 640} ${height}`}
        className={styles.drawing}
        data-narrow={isNarrow || undefined}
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
  children: ReactNode;
}

export const Label = ({ x, y, at = 'start', look, children }: LabelProps) => (
  <text x={x} y={y} textAnchor={at} className={styles.label} data-look={look}>
    {children}
  </text>
);

/** What is said under a drawing: in one line, or in several where that is too wide. */
export const Caption = ({
  isNarrow,
  y,
  lines,
}: {
  isNarrow: boolean;
  y: number;
  lines: readonly string[];
}) =>
  (isNarrow ? lines : [lines.join(' ')]).map((line, at) => (
    <Label key={line} x={isNarrow ? 150 : 320} y={y + 17 * at} at="middle" look="quiet">
      {line}
    </Label>
  ));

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
