import type { Ref } from 'react';
import { classes } from '../ui/classes.ts';
import { SfIcon, type SfName } from '../ui/icons/SfIcon.tsx';
import styles from './panels.module.css';

/** What can be done with a row of a list, by its icon. */
export function RowButton({
  icon,
  label,
  isPressed,
  isExpanded,
  isDestructive = false,
  disabled,
  ref,
  onClick,
}: {
  icon: SfName;
  label: string;
  isPressed?: boolean;
  isExpanded?: boolean;
  isDestructive?: boolean;
  disabled?: boolean;
  ref?: Ref<HTMLButtonElement>;
  onClick(): void;
}) {
  return (
    <button
      ref={ref}
      type="button"
      className={classes(styles.icon, isDestructive && styles.destructive)}
      aria-label={label}
      aria-pressed={isPressed}
      aria-expanded={isExpanded}
      disabled={disabled}
      onClick={onClick}
    >
      <SfIcon name={icon} size={18} />
    </button>
  );
}
