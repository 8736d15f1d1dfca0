import type { ComponentProps } from 'react';
import { classes } from './classes.ts';
import styles from './IconButton.module.css';
import { SfIcon, type SfName } from './icons/SfIcon.tsx';

/** A square button that shows its icon alone. */
export function IconButton({
  icon,
  label,
  size = 18,
  isDestructive = false,
  className,
  ...rest
}: Omit<ComponentProps<'button'>, 'aria-label' | 'children'> & {
  icon: SfName;
  /** What it does, for those who can't see the icon. */
  label: string;
  /** The icon's size in pixels; the button itself is always as large as a thumb needs. */
  size?: number;
  isDestructive?: boolean;
}) {
  return (
    <button
      type="button"
      className={classes(styles.button, isDestructive && styles.destructive, className)}
      aria-label={label}
      {...rest}
    >
      <SfIcon name={icon} size={size} />
    </button>
  );
}
