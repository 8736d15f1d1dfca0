import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useHoldPanel } from '../chart-frame/panels/hold-panel.tsx';
import panels from '../marks/panels.module.css';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { Button } from '../ui/Button.tsx';
import { Field, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { routeRejectionText, ROUTES_WORDS as WORDS } from './routes-words.ts';

/** Takes the name of a route, new or not. */
export function RouteNameForm({
  heading,
  initial,
  onSubmit,
  onCancel,
}: {
  heading: string;
  initial: string;
  onSubmit(name: string): Promise<ChangeAnswer>;
  onCancel(): void;
}) {
  const [first] = useState(initial);
  const [name, setName] = useState(first);
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setBusy] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.focus(), []);
  useHoldPanel(name !== first);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy) return;
    // The route may have got another name elsewhere meanwhile.
    if (first !== '' && name === first) return onCancel();
    setBusy(true);
    const answer = await onSubmit(name);
    setBusy(false);
    setError(answer.ok ? null : routeRejectionText(answer.rejection));
  };
  return (
    <form className={panels.form} onSubmit={submit}>
      <Field label={heading}>
        {(id) => (
          <TextInput
            id={id}
            ref={field}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        )}
      </Field>
      <Alert>{error}</Alert>
      <div className={panels.actions}>
        <Button type="submit" disabled={isBusy}>
          {heading}
        </Button>
        <Button look="outline" onClick={onCancel}>
          {WORDS.cancel}
        </Button>
      </div>
    </form>
  );
}
