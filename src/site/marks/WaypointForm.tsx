import { type ClipboardEvent, type FormEvent, useEffect, useRef, useState } from 'react';
import {
  formatCoordinateField,
  parseCoordinateField,
  splitPosition,
} from '../../instruments/position-fix/position-formats.ts';
import type { LatLon } from '../../lib/geodesy.ts';
import { isSameData } from '../../lib/same-data.ts';
import { useHoldPanel } from '../chart-frame/panels/hold-panel.tsx';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { NAME_MAX } from '../records/name-rules.ts';
import { Button } from '../ui/Button.tsx';
import { bringIntoSight } from '../ui/bring-into-sight.ts';
import { Field, TextArea, TextInput } from '../ui/Field.tsx';
import { Alert } from '../ui/Message.tsx';
import { WAYPOINT_PANEL as WORDS, waypointRejectionText } from './marks-words.ts';
import styles from './panels.module.css';
import type { MarkContent, WaypointRecord } from './waypoint-model.ts';

/** All that a mark says: a new column needs its field here, undefined while it was never filled in. */
export type WaypointInput = {
  readonly [Member in keyof Required<MarkContent>]: MarkContent[Member];
};

/** The form of a new mark, or of one that is edited. */
export function WaypointForm({
  heading,
  centre,
  initial = null,
  onCancel,
  onSubmit,
}: {
  heading: string;
  /** Where a mark of the chart's middle would be now. */
  centre(): LatLon | null;
  initial?: WaypointRecord | null;
  onCancel(): void;
  onSubmit(input: WaypointInput): Promise<ChangeAnswer>;
}) {
  const [first] = useState(() => ({
    name: initial?.name ?? '',
    ...coordinatesOf(initial ?? centre()),
    note: initial?.note ?? '',
  }));
  const [fields, setFields] = useState(first);
  const [error, setError] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const nameField = useRef<HTMLInputElement>(null);
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    nameField.current?.focus({ preventScroll: true });
    if (form.current) bringIntoSight(form.current);
  }, []);
  const isChanged = !isSameData(fields, first);
  useHoldPanel(isChanged);
  const bind = (name: keyof typeof fields) => ({
    value: fields[name],
    onChange: (event: { target: { value: string } }) =>
      setFields({ ...fields, [name]: event.target.value }),
  });

  /** A whole position fills both fields, wherever in one of them it is pasted. */
  const bindPlace = (name: 'lat' | 'lon') => ({
    value: fields[name],
    onChange: ({ target: { value } }: { target: { value: string } }) =>
      setFields({ ...fields, [name]: value, ...splitPosition(value) }),
    // Some keyboards type what they paste.
    onBlur: () => setFields({ ...fields, ...splitPosition(fields[name], { isTyped: false }) }),
    onPaste(event: ClipboardEvent) {
      const both = splitPosition(event.clipboardData.getData('text'), { isTyped: false });
      if (!both) return;
      event.preventDefault();
      setFields({ ...fields, ...both });
    },
  });

  const useCentre = () => {
    const place = centre();
    setError(place ? null : WORDS.noCentre);
    if (place) setFields({ ...fields, ...coordinatesOf(place) });
  };
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isSaving) return;
    // The fields show fewer decimals than the mark has; an untouched one keeps them all.
    const read = (name: 'lat' | 'lon') =>
      initial && fields[name] === first[name]
        ? initial[name]
        : parseCoordinateField(fields[name], name);
    const [lat, lon] = [read('lat'), read('lon')];
    if (lat === null) return setError(WORDS.unreadable.lat);
    if (lon === null) return setError(WORDS.unreadable.lon);
    setSaving(true);
    const note = fields.note.trim() === '' ? null : fields.note;
    const answer = await onSubmit({ name: fields.name, lat, lon, note });
    setSaving(false);
    setError(answer.ok ? null : waypointRejectionText(answer.rejection));
  };
  return (
    <form ref={form} className={styles.form} aria-label={heading} onSubmit={submit}>
      <h3>{heading}</h3>
      <Field label={WORDS.name}>
        {(id) => <TextInput id={id} ref={nameField} maxLength={NAME_MAX} {...bind('name')} />}
      </Field>
      <div className={styles.coordinates}>
        <Field label={WORDS.latitude}>
          {(id) => <TextInput id={id} autoComplete="off" {...bindPlace('lat')} />}
        </Field>
        <Field label={WORDS.longitude}>
          {(id) => <TextInput id={id} autoComplete="off" {...bindPlace('lon')} />}
        </Field>
      </div>
      <Button look="outline" onClick={useCentre}>
        {WORDS.useCentre}
      </Button>
      <Field label={WORDS.note}>{(id) => <TextArea id={id} rows={2} {...bind('note')} />}</Field>
      <Alert>{error}</Alert>
      <div className={styles.actions}>
        <Button type="submit" disabled={isSaving}>
          {WORDS.save}
        </Button>
        <Button look="outline" onClick={onCancel}>
          {WORDS.cancel}
        </Button>
      </div>
    </form>
  );
}

const coordinatesOf = (place: LatLon | null) => ({
  lat: place ? formatCoordinateField(place.lat) : '',
  lon: place ? formatCoordinateField(place.lon) : '',
});
