/*
 * Holds the text typed beside a passage and draws the form for it. `usePassageForm` keeps the
 * passage as it was opened next to the current text and derives the changes from the two on each
 * render. Its state lives with the caller, which can therefore ask about unsaved text from outside
 * the form by setting `isAsking`. The editor draws that question, hands saving to `onSave` and
 * shows the reason when an edit is refused.
 */
import { type FormEvent, useRef, useState } from 'react';
import { useHoldPanel } from '../chart-frame/panels/hold-panel.tsx';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { changedFields } from '../records/edited-meanwhile.ts';
import { Button } from '../ui/Button.tsx';
import { Field, TextArea, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { Question } from '../ui/Question.tsx';
import styles from './Logbook.module.css';
import { passageStatsLine, passageTitle } from './passage-figures.ts';
import { PASSAGE_NOTES_MAX } from './passage-model.ts';
import type { PassageSummary } from './passage-summary.ts';
import { boatLine, editRejectionText, PASSAGE_LOG as WORDS } from './passage-words.ts';

/**
 * The field names are taken from `NOTES`, whose `as const` keeps them as literals. A note added
 * there becomes required in `formOf` too.
 */
type PassageForm = Record<'name' | (typeof NOTES)[number]['name'], string>;

const NOTES = [
  { name: 'captainNotes', holder: WORDS.captainHolder },
  { name: 'weatherNotes', holder: WORDS.weatherHolder, hint: WORDS.weatherHint },
  { name: 'generalNotes', holder: WORDS.generalHolder },
] as const;

/** What the user types beside a passage, until it is stored or left. */
export function usePassageForm() {
  // Kept as a snapshot, since the passage in the list can change or vanish while the user types.
  const [opened, setOpened] = useState<PassageSummary | null>(null);
  const [form, setForm] = useState<PassageForm | null>(null);
  const [isAsking, setAsking] = useState(false);
  // Compared with the passage as opened, not as it now stands, so a change made elsewhere does not
  // count as typed here. With no form open this is empty, and `isChanged` is false.
  const changes = opened && form ? changedFields(formOf(opened), form) : {};
  // Clears all three together: a question left standing would greet the user in the next form.
  const leave = () => {
    setOpened(null);
    setForm(null);
    setAsking(false);
  };
  return {
    /** The passage as it was when the form was opened. */
    opened,
    form,
    changes,
    isChanged: Object.keys(changes).length > 0,
    isAsking,
    setForm,
    setAsking,
    leave,
    // Overwrites whatever was typed before; asking first is up to the caller.
    open(passage: PassageSummary) {
      setOpened(passage);
      setForm(formOf(passage));
      setAsking(false);
    },
  };
}

/**
 * A passage without a name gets an empty field. Both sides of the comparison pass through here, so
 * null against an empty string is not taken for a change.
 */
function formOf({ metadata }: PassageSummary): PassageForm {
  const { name, captainNotes, weatherNotes, generalNotes } = metadata;
  return { name: name ?? '', captainNotes, weatherNotes, generalNotes };
}

/** What the user adds to a passage. The figures are never changed. */
export function PassageEditor({
  passage,
  edit,
  onSave,
}: {
  passage: PassageSummary;
  edit: ReturnType<typeof usePassageForm>;
  onSave(): Promise<ChangeAnswer>;
}) {
  // Spread below with `name: null`, so the placeholder of the name field shows the title that the
  // passage has without a name of its own.
  const { metadata } = passage;
  const { form, isChanged, isAsking, setForm, setAsking, leave } = edit;
  // A refusal stays in sight until another one replaces it or the form closes.
  const [problem, setProblem] = useState<string | null>(null);
  const cancel = useRef<HTMLButtonElement>(null);
  // Stands before the early return, because hooks must run in the same order on every render.
  useHoldPanel(isChanged);
  if (!form) return null;
  const change = (name: keyof PassageForm, value: string) => setForm({ ...form, [name]: value });
  // Without `preventDefault` the browser would submit the form itself and load the page anew. On
  // success nothing is left to do here, as the panel has already left the form.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    const answer = await onSave();
    if (!answer.ok) setProblem(editRejectionText(answer.rejection));
  };
  return (
    <form className={styles.editor} onSubmit={save}>
      <Field label={WORDS.name} note={WORDS.nameHint}>
        {(id) => (
          <TextInput
            id={id}
            value={form.name}
            placeholder={passageTitle({ ...passage, metadata: { ...metadata, name: null } })}
            onChange={(event) => change('name', event.target.value)}
          />
        )}
      </Field>
      {NOTES.map(({ name, holder, ...note }) => (
        <Field key={name} label={WORDS[name]} note={'hint' in note && note.hint}>
          {(id) => (
            <TextArea
              id={id}
              rows={3}
              maxLength={PASSAGE_NOTES_MAX}
              value={form[name]}
              placeholder={holder}
              onChange={(event) => change(name, event.target.value)}
            />
          )}
        </Field>
      ))}
      <section>
        <h4 className={styles.eyebrow}>{WORDS.recorded}</h4>
        <p className={styles.stats}>{passageStatsLine(passage)}</p>
        <p>{boatLine(passage) ?? WORDS.noBoat}</p>
        <p className={styles.note}>{WORDS.recordedHint}</p>
      </section>
      <Alert>{problem}</Alert>
      {isAsking ? (
        <Question
          title={WORDS.discardQuestion}
          keep={WORDS.keepEditing}
          act={WORDS.discard}
          onKeep={() => setAsking(false)}
          onAct={leave}
          asker={cancel}
        >
          {WORDS.discardNote}
        </Question>
      ) : (
        <div className={styles.answers}>
          <Button
            ref={cancel}
            look="outline"
            onClick={() => (isChanged ? setAsking(true) : leave())}
          >
            {WORDS.cancelEdit}
          </Button>
          <Button type="submit">{WORDS.save}</Button>
        </div>
      )}
    </form>
  );
}
