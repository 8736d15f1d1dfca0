/*
 * Normalises a typed code and, if it has the form of an invite token, navigates to its crew page.
 * Otherwise it shows a refusal, which lasts until the text is edited.
 */
import { type FormEvent, useState } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '../ui/Button.tsx';
import { Field, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import styles from './crew.module.css';
import { isInviteToken, normaliseInviteToken } from './crew-token.ts';
import { CODE_ENTRY_WORDS as WORDS } from './crew-words.ts';

/** Takes a code that came without its link to the page that the link would have opened. */
export function CodeEntry() {
  const [typed, setTyped] = useState('');
  const [isRefused, setRefused] = useState(false);
  const navigate = useNavigate();
  const open = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The field keeps the text as typed; the check and the address both use the normalised one.
    const token = normaliseInviteToken(typed);
    // Only the form is checked here, not whether such an invite exists.
    if (isInviteToken(token)) void navigate(`/crew/${token}`);
    else setRefused(true);
  };
  return (
    <form className={styles.codeEntry} onSubmit={open}>
      <Field label={WORDS.label}>
        {(id) => (
          <TextInput
            id={id}
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            value={typed}
            onChange={({ target }) => {
              setTyped(target.value);
              setRefused(false);
            }}
          />
        )}
      </Field>
      <Button type="submit" look="outline" disabled={typed.trim() === ''}>
        {WORDS.open}
      </Button>
      <Alert>{isRefused && WORDS.notWhole}</Alert>
    </form>
  );
}
