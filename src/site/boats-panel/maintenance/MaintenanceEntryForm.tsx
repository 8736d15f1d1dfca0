/*
 * Writes a maintenance entry, new or existing. The form holds the content it opened with beside
 * the content being edited: saving an existing entry sends only the difference, saving a new one
 * sends everything. If the entry was removed meanwhile, the first save is refused and the next one
 * creates it again. The tag and severity groups keep no choice themselves; they report each press
 * to the form, which passes the new state back down.
 */
import { type FormEvent, useId, useState } from 'react';
import type { BoatRecord } from '../../boats/boat.ts';
import { visibleBoats } from '../../boats/boat-store.ts';
import { changeAnswer } from '../../records/change-answer.ts';
import { changedFields, withEdited } from '../../records/edited-meanwhile.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { Field, Select, TextArea, TextInput } from '../../ui/Field.tsx';
import { Alert } from '../../ui/Message.tsx';
import garage from '../garage.module.css';
import styles from './maintenance.module.css';
import { createLocalEntry, updateLocalEntry } from './maintenance-actions.ts';
import {
  MAINTENANCE_SEVERITIES,
  type MaintenanceContent,
  type MaintenanceEntry,
  MOST_TAGS,
  NOTES_MAX,
  OFFERED_TAGS,
  tagKey,
} from './maintenance-entry.ts';
import { entryRejectionText, MAINTENANCE_WORDS as WORDS } from './maintenance-words.ts';

/** Chooses a tag, or takes it back. A full list takes no more. */
export function toggleTag(chosen: readonly string[], tag: string): string[] {
  const key = tagKey(tag);
  const others = chosen.filter((each) => tagKey(each) !== key);
  // A shorter list means the tag was there and has been taken out, which has to work on a full
  // list too. For a new tag on a full list, others holds the same tags as before, so nothing
  // changes.
  if (others.length < chosen.length || chosen.length >= MOST_TAGS) return others;
  return [...chosen, tag.trim()];
}

/** With a tag that was typed and not added yet. */
export const withTyped = (chosen: string[], typed: string): string[] =>
  typed.trim() === '' || hasTag(chosen, typed) ? chosen : toggleTag(chosen, typed);

/**
 * Tags are the same when their tagKey is, whatever their spelling.
 */
const hasTag = (tags: readonly string[], wanted: string): boolean =>
  tags.some((tag) => tagKey(tag) === tagKey(wanted));

/** For a new entry, or for one whose boat is settled. */
export function MaintenanceEntryForm({
  userId,
  entry,
  boats,
  onDone,
}: {
  userId: string;
  entry: MaintenanceEntry | null;
  boats: readonly BoatRecord[];
  onDone(): void;
}) {
  // Set at mount and left alone, as changedFields compares against it. Following later changes of
  // entry would make someone else's new notes look like an edit made here.
  const [first] = useState<MaintenanceContent>(() => ({
    severity: entry?.severity ?? 'noted',
    tags: entry?.tags ?? [],
    notes: entry?.notes ?? '',
  }));
  const [content, setContent] = useState(first);
  const [typedTag, setTypedTag] = useState('');
  // The whole record is held, not just its id, so id and name are still at hand if the boat is
  // removed while the form is open.
  const [boat, setBoat] = useState(boats[0] ?? null);
  const [problem, setProblem] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const [isGone, setGone] = useState(false);
  const change = (part: Partial<MaintenanceContent>) => setContent({ ...content, ...part });
  // The select finds its boat by position in this list, so the options must be drawn from the same
  // list in the same order.
  const offered = withEdited(boats, boat, visibleBoats);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // A second submit during a save could write a new entry twice.
    if (isSaving) return;
    setSaving(true);
    // A tag still standing in the text field is saved as if it had been added, unless it is blank,
    // already chosen or one too many.
    const written = { ...content, tags: withTyped(content.tags, typedTag) };
    // An existing entry keeps its own boat, also when it is created again after a removal.
    const { boatId, boatName } = entry ?? { boatId: boat?.id ?? '', boatName: boat?.name ?? '' };
    const answer = await changeAnswer(() =>
      entry && !isGone
        ? updateLocalEntry(hostPlatform, userId, entry.id, changedFields(first, written))
        : createLocalEntry(hostPlatform, userId, { boatId, boatName, ...written }),
    );
    setSaving(false);
    if (answer.ok) return onDone();
    // Once gone, it stays gone: a later failure of another kind must not send the next save back
    // to updating an entry that no longer exists.
    setGone((before) => before || answer.rejection === 'not-found');
    setProblem(entryRejectionText(answer.rejection));
  };
  return (
    <form className={garage.content} onSubmit={submit}>
      {entry ? (
        <div>
          <p className={garage.eyebrow}>{WORDS.vesselLabel}</p>
          <p>{entry.boatName}</p>
        </div>
      ) : (
        <Field label={WORDS.vesselLabel}>
          {(id) => (
            <Select
              id={id}
              value={boat?.id}
              onChange={({ target }) => setBoat(offered[target.selectedIndex] ?? null)}
            >
              {offered.map(({ id: boatId, name }) => (
                <option key={boatId} value={boatId}>
                  {name}
                </option>
              ))}
            </Select>
          )}
        </Field>
      )}
      <Field label={WORDS.notesLabel}>
        {(id) => (
          <TextArea
            id={id}
            rows={3}
            maxLength={NOTES_MAX}
            placeholder={WORDS.notesPlaceholder}
            value={content.notes}
            onChange={({ target }) => change({ notes: target.value })}
          />
        )}
      </Field>
      <TagChoice
        chosen={content.tags}
        typed={typedTag}
        onType={setTypedTag}
        onToggle={(tag) => change({ tags: toggleTag(content.tags, tag) })}
      />
      <SeverityChoice severity={content.severity} onChoose={(severity) => change({ severity })} />
      <Alert>{problem}</Alert>
      <div className={garage.actions}>
        <Button type="submit" disabled={isSaving}>
          {WORDS.save}
        </Button>
        <Button look="outline" onClick={onDone}>
          {WORDS.cancel}
        </Button>
      </div>
    </form>
  );
}

function TagChoice({
  chosen,
  typed,
  onType,
  onToggle,
}: {
  chosen: readonly string[];
  typed: string;
  onType(text: string): void;
  onToggle(tag: string): void;
}) {
  const offered: readonly string[] = OFFERED_TAGS;
  const add = () => {
    // Blank text adds nothing, but the field is emptied either way.
    if (typed.trim() !== '') onToggle(typed);
    onType('');
  };
  return (
    <fieldset className={styles.group}>
      <legend>{WORDS.tagsLabel}</legend>
      <p className={garage.note}>{WORDS.tagsHint}</p>
      <div className={styles.tags}>
        {[...offered, ...chosen.filter((tag) => !hasTag(offered, tag))].map((tag) => {
          // On a full list only pressed tags stay enabled, so one can be taken back to make room.
          const isPressed = hasTag(chosen, tag);
          return (
            <button
              key={tag}
              type="button"
              className={styles.tag}
              aria-pressed={isPressed}
              disabled={!isPressed && chosen.length >= MOST_TAGS}
              onClick={() => onToggle(tag)}
            >
              {tag}
            </button>
          );
        })}
      </div>
      <div className={styles.custom}>
        <TextInput
          aria-label={WORDS.tagsCustomPlaceholder}
          placeholder={WORDS.tagsCustomPlaceholder}
          value={typed}
          onChange={({ target }) => onType(target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return;
            // Enter would otherwise submit the whole form.
            event.preventDefault();
            add();
          }}
        />
        <Button look="outline" onClick={add}>
          {WORDS.addTag}
        </Button>
      </div>
    </fieldset>
  );
}

function SeverityChoice({
  severity,
  onChoose,
}: {
  severity: MaintenanceEntry['severity'];
  onChoose(severity: MaintenanceEntry['severity']): void;
}) {
  // Radio buttons in a form belong together by name; a generated one keeps this group apart from
  // others.
  const name = useId();
  return (
    <fieldset className={styles.group}>
      <legend>{WORDS.severityHeading}</legend>
      {MAINTENANCE_SEVERITIES.map(({ value, label, meaning }) => (
        <label key={value} className={styles.severity}>
          <input
            type="radio"
            name={name}
            checked={severity === value}
            onChange={() => onChoose(value)}
          />
          <span>
            <strong>{label}</strong>
            <span className={garage.note}>{meaning}</span>
          </span>
        </label>
      ))}
      <p className={garage.note}>{WORDS.severityOwnership}</p>
    </fieldset>
  );
}
