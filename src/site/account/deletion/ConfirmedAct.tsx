import { type FormEvent, type ReactNode, useState } from 'react';
import type { AccountUser } from '../../auth/session-reach.ts';
import { nameOfAccount } from '../../pages/sign-in/auth-words.ts';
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
  user,
  words,
  isWorking,
  onAct,
  children,
}: {
  /** Whose account it is for: some people have two, and some browsers two people. */
  user: AccountUser | null;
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
      {user && (
        <p>
          For the account <strong>{nameOfAccount(user)}</strong>
        </p>
      )}
      <Button type="submit" disabled={!mayAct}>
        {isWorking ? words.working : words.act}
      </Button>
      {children}
    </form>
  );
}
