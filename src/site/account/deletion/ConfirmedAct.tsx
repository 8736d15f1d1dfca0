import { type FormEvent, type ReactNode, useState } from 'react';
import { Button } from '../../ui/Button.tsx';
import { Field, TextInput } from '../../ui/Field.tsx';
import styles from '../Account.module.css';

export interface ConfirmedActWords {
  confirmLabel: string;
  confirmWord: string;
  act: string;
  working: string;
}

/** An act that can't be undone: its word has to be typed first. */
export function ConfirmedAct({
  words,
  isWorking,
  onAct,
  children,
}: {
  words: ConfirmedActWords;
  isWorking: boolean;
  onAct(): void;
  children?: ReactNode;
}) {
  const [typed, setTyped] = useState('');
  const mayAct = !isWorking && typed.trim().toUpperCase() === words.confirmWord;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (mayAct) onAct();
  };
  return (
    <form className={styles.confirm} onSubmit={submit}>
      <Field label={words.confirmLabel}>
        {(id) => (
          <TextInput
            id={id}
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
            value={typed}
            disabled={isWorking}
            onChange={({ target }) => setTyped(target.value)}
          />
        )}
      </Field>
      <Button type="submit" disabled={!mayAct}>
        {isWorking ? words.working : words.act}
      </Button>
      {children}
    </form>
  );
}
