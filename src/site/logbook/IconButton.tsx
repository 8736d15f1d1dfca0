/*
 * Draws a button that shows an icon alone, with the label as its accessible name because there is
 * no visible text to read out.
 */
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import styles from './Logbook.module.css';

export function IconButton({
  name,
  label,
  onClick,
}: {
  /**
   * The name also decides the styling hook: 'trash' gives data-danger="true" and the others
   * data-danger="false", so a style has to test the value and not just the attribute.
   */
  name: 'xmark' | 'trash' | 'square.and.pencil';
  label: string;
  onClick(): void;
}) {
  return (
    <button
      type="button"
      className={`mirl-focus ${styles.iconButton}`}
      data-danger={name === 'trash'}
      aria-label={label}
      onClick={onClick}
    >
      <SfIcon name={name} size={18} />
    </button>
  );
}
