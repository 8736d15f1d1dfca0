import { type ReactNode, useMemo, useRef, useState } from 'react';
import type { BoatRecord } from '../../boats/boat.ts';
import { boatStore, visibleBoats } from '../../boats/boat-store.ts';
import type { AccountList } from '../../records/account-list.ts';
import { changeAnswer } from '../../records/change-answer.ts';
import { withEdited } from '../../records/edited-meanwhile.ts';
import { useAccountValue } from '../../records/use-account-value.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { Button } from '../../ui/Button.tsx';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import { Alert } from '../../ui/Message.tsx';
import { Question } from '../../ui/Question.tsx';
import { useListWindow } from '../../ui/use-list-window.ts';
import { GarageCard } from '../GarageFrame.tsx';
import garage from '../garage.module.css';
import { MaintenanceEntryForm } from './MaintenanceEntryForm.tsx';
import styles from './maintenance.module.css';
import { deleteLocalEntry, maintenanceStore, visibleEntries } from './maintenance-actions.ts';
import { MAINTENANCE_SEVERITIES, type MaintenanceEntry } from './maintenance-entry.ts';
import { MAINTENANCE_WORDS as WORDS } from './maintenance-words.ts';

const entries = maintenanceStore(hostPlatform);
const boats = boatStore(hostPlatform);
const NO_ENTRIES: AccountList<MaintenanceEntry> = { state: 'unread', records: [] };
const NO_BOATS: AccountList<BoatRecord> = { state: 'unread', records: [] };

/** What the user found on their boats, the newest first. */
export function MaintenanceLog({ signedIn, userId }: { signedIn: boolean; userId: string | null }) {
  return (
    <GarageCard words={WORDS}>
      {signedIn && userId ? (
        <>
          <p>
            <strong>{WORDS.standingNote}</strong>
          </p>
          {[WORDS.localOnly, WORDS.localStorageCaveat, WORDS.noPhotos].map((note) => (
            <p key={note} className={garage.note}>
              {note}
            </p>
          ))}
          <hr className={styles.divider} />
          <Entries key={userId} userId={userId} />
        </>
      ) : (
        <p>{WORDS.signedOut}</p>
      )}
    </GarageCard>
  );
}

function Entries({ userId }: { userId: string }) {
  const log = useAccountValue(entries.watch, userId, NO_ENTRIES);
  const garageList = useAccountValue(boats.watch, userId, NO_BOATS);
  const written = useMemo(() => visibleEntries(log.records), [log]);
  const offered = useMemo(() => visibleBoats(garageList.records), [garageList]);
  /** What the form is for; an entry as it was when the form was opened. */
  const [form, setForm] = useState<MaintenanceEntry | 'new' | null>(null);
  const [hasFailed, setFailed] = useState(false);

  const states = [log, garageList];
  if (states.some(({ state, records }) => state === 'failed' && records.length === 0)) {
    return <Alert>{WORDS.readFailed}</Alert>;
  }
  if (states.some(({ state }) => state === 'unread')) {
    return <div className={garage.waiting} aria-busy="true" />;
  }
  const close = () => setForm(null);
  const edited = form === 'new' ? null : form;
  const listed = withEdited(written, edited, visibleEntries);
  const remove = async (id: string) => {
    const answer = await changeAnswer(() => deleteLocalEntry(hostPlatform, userId, id));
    setFailed(!answer.ok);
  };
  // A form that is being filled in outlives its boat.
  const canAdd = offered.length > 0 || form === 'new';
  return (
    <>
      <p className={garage.eyebrow}>{WORDS.count(written.length)}</p>
      {offered.length === 0 && <p>{WORDS.needsBoat}</p>}
      {offered.length > 0 && written.length === 0 && <p>{WORDS.empty}</p>}
      <Alert>{hasFailed && WORDS.notSaved}</Alert>
      {listed.length > 0 && (
        <EntryList entries={listed} edited={edited} onEdit={setForm} onRemove={remove}>
          {edited && (
            <MaintenanceEntryForm userId={userId} entry={edited} boats={offered} onDone={close} />
          )}
        </EntryList>
      )}
      {canAdd && <hr className={styles.divider} />}
      {canAdd &&
        (form === 'new' ? (
          <MaintenanceEntryForm userId={userId} entry={null} boats={offered} onDone={close} />
        ) : (
          <Button look="outline" wide onClick={() => setForm('new')}>
            <SfIcon name="plus" />
            {WORDS.addEntry}
          </Button>
        ))}
    </>
  );
}

/** Of many entries, those near what is seen are drawn. The form of the edited one stands in its place. */
function EntryList({
  entries: listed,
  edited,
  children: form,
  onEdit,
  onRemove,
}: {
  entries: readonly MaintenanceEntry[];
  edited: MaintenanceEntry | null;
  children: ReactNode;
  onEdit(entry: MaintenanceEntry): void;
  onRemove(id: string): Promise<void>;
}) {
  const [askedAbout, askAbout] = useState<string | null>(null);
  const [focused, setFocused] = useState<string | null>(null);
  const list = useRef<HTMLUListElement>(null);
  const pinned = [edited?.id, askedAbout, focused].map((id) =>
    listed.findIndex((entry) => entry.id === id),
  );
  const { first, last, spacers } = useListWindow(listed.length, list, pinned);
  const remove = (id: string) => {
    askAbout(null);
    void onRemove(id);
  };
  return (
    <ul
      ref={list}
      className={garage.boats}
      onFocus={({ target }) =>
        setFocused(target.closest<HTMLElement>('[data-entry]')?.dataset.entry ?? null)
      }
    >
      {spacers.above > 0 && <li aria-hidden="true" style={{ height: spacers.above }} />}
      {listed.slice(first, last).map((entry, index) => (
        <li
          key={entry.id}
          className={styles.entry}
          aria-posinset={first + index + 1}
          aria-setsize={listed.length}
          data-entry={entry.id}
        >
          {edited?.id === entry.id ? (
            form
          ) : (
            <EntryText entry={entry}>
              {askedAbout === entry.id ? (
                <Question
                  title={WORDS.removeTitle}
                  keep={WORDS.cancel}
                  act={WORDS.removeConfirm}
                  onKeep={() => askAbout(null)}
                  onAct={() => remove(entry.id)}
                >
                  <p>{WORDS.removeBody}</p>
                </Question>
              ) : (
                <div className={garage.actions}>
                  <Button look="outline" onClick={() => onEdit(entry)}>
                    {WORDS.editEntry}
                  </Button>
                  <Button look="plain" onClick={() => askAbout(entry.id)}>
                    {WORDS.deleteEntry}
                  </Button>
                </div>
              )}
            </EntryText>
          )}
        </li>
      ))}
      {spacers.below > 0 && <li aria-hidden="true" style={{ height: spacers.below }} />}
    </ul>
  );
}

function EntryText({
  entry: { boatName, severity, notes, tags },
  children,
}: {
  entry: MaintenanceEntry;
  children: ReactNode;
}) {
  const { label } = MAINTENANCE_SEVERITIES.find(({ value }) => value === severity)!;
  return (
    <>
      <p className={styles.head}>
        <strong>{boatName}</strong> <span data-severity={severity}>{label}</span>
      </p>
      {notes && <p className={styles.notes}>{notes}</p>}
      {tags.length > 0 && <p className={garage.note}>{tags.join(' · ')}</p>}
      {children}
    </>
  );
}
