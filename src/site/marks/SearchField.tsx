import { FieldButton, TextInput } from '../ui/Field.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import styles from './panels.module.css';

export function SearchField({
  label,
  clearLabel,
  text,
  onChange,
}: {
  label: string;
  clearLabel: string;
  text: string;
  onChange(text: string): void;
}) {
  return (
    <div className={styles.search}>
      <SfIcon name="magnifyingglass" size={16} />
      <TextInput
        type="text"
        enterKeyHint="search"
        aria-label={label}
        placeholder={label}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        end={
          text.trim() !== '' && (
            <FieldButton aria-label={clearLabel} onClick={() => onChange('')}>
              <SfIcon name="xmark" size={16} />
            </FieldButton>
          )
        }
      />
    </div>
  );
}
