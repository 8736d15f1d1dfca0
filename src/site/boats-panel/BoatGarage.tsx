/*
 * Shows an account's boats and lets one be put in force, edited, added or removed. BoatGarage
 * admits a signed-in user to Boats, which gathers the garage, the unit and the sync status and
 * gives way to BoatForm while a boat is being edited. BoatList saves the choice of a boat, but
 * which one is in force is read from the garage and not kept in local state. The list appears only
 * once the garage is ready, while the sync line shows in every state of it.
 */
import { useState } from 'react';
import type { BoatRecord } from '../boats/boat.ts';
import { deleteLocalBoat, setActiveBoat } from '../boats/boat-actions.ts';
import { shadeFirstDraught } from '../boats/first-shading.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { Button } from '../ui/Button.tsx';
import { SfIcon } from '../ui/icons/SfIcon.tsx';
import { Alert } from '../ui/Message.tsx';
import { BoatForm } from './BoatForm.tsx';
import { BoatRow } from './BoatRow.tsx';
import { BOAT_WORDS as WORDS } from './boat-words.ts';
import { GarageFrame } from './GarageFrame.tsx';
import { GarageSyncLine } from './GarageSyncLine.tsx';
import styles from './garage.module.css';
import { checkGarageSync, type GarageSyncStatus } from './garage-sync-status.ts';
import { InForceNow } from './InForceNow.tsx';
import { UnitSwitch } from './UnitSwitch.tsx';
import { type Garage, useGarage, useGarageSync, useGarageUnit } from './use-garage.ts';

export interface BoatGarageProps {
  signedIn: boolean;
  userId: string | null;
  /** The chart's panel has a title of its own. */
  inPanel?: boolean;
  onOpenSyncSettings?: () => void;
  checkSync?: typeof checkGarageSync;
}

/** The account's boats, and the one whose numbers give the chart its safety depth. */
export function BoatGarage({ signedIn, userId, inPanel = false, ...rest }: BoatGarageProps) {
  // The key remounts Boats when the account changes, so an open form or a half-made choice does
  // not pass from one user to the next.
  return (
    <GarageFrame inPanel={inPanel}>
      {signedIn && userId ? (
        <Boats key={userId} userId={userId} {...rest} />
      ) : (
        <p>{WORDS.signedOut}</p>
      )}
    </GarageFrame>
  );
}

function Boats({
  userId,
  onOpenSyncSettings,
  checkSync = checkGarageSync,
}: Pick<BoatGarageProps, 'onOpenSyncSettings' | 'checkSync'> & { userId: string }) {
  // These hooks stand above the early return for the form, since React needs them called in the
  // same order on every render.
  const garage = useGarage(userId);
  const [unit, chooseUnit] = useGarageUnit();
  const { status, retry } = useGarageSync(userId, checkSync);
  // Null shows the list, 'new' an empty form, and a record the form for that boat.
  const [edited, setEdited] = useState<BoatRecord | 'new' | null>(null);
  const toList = () => setEdited(null);

  if (edited) {
    return (
      <BoatForm
        boat={edited === 'new' ? null : edited}
        unit={unit}
        onChooseUnit={chooseUnit}
        userId={userId}
        onDone={toList}
        onRemove={async (id) => {
          // The list returns only after the deletion. If it fails, toList is skipped and the
          // rejection travels on to RemoveBoat, which shows it inside the form.
          await deleteLocalBoat(hostPlatform, userId, id);
          toList();
        }}
      />
    );
  }
  // 'checking' counts as on the account, so the caveat about local storage does not appear before
  // the check has an answer.
  const isOnAccount = status.kind === 'checking' || status.kind === 'current';
  return (
    <>
      {garage.state === 'loading' && <div className={styles.waiting} aria-busy="true" />}
      {garage.state === 'failed' && <Alert>{WORDS.readFailed}</Alert>}
      {garage.state === 'ready' && (
        <>
          <BoatList
            userId={userId}
            garage={garage}
            unit={unit}
            onEdit={setEdited}
            status={status}
          />
          <InForceNow inForce={garage.inForce} unit={unit} />
          <Button look="outline" wide onClick={() => setEdited('new')}>
            <SfIcon name="plus" />
            {WORDS.addBoat}
          </Button>
        </>
      )}
      <UnitSwitch unit={unit} onChoose={chooseUnit} />
      <p>{WORDS.standingNote}</p>
      <GarageSyncLine status={status} onRetry={retry} onOpenSyncSettings={onOpenSyncSettings} />
      <p className={styles.note}>{WORDS.syncNote}</p>
      {!isOnAccount && <p className={styles.note}>{WORDS.localStorageCaveat}</p>}
    </>
  );
}

function BoatList({
  userId,
  garage: { boats, inForce },
  unit,
  status,
  onEdit,
}: {
  userId: string;
  garage: Extract<Garage, { state: 'ready' }>;
  unit: Parameters<typeof InForceNow>[0]['unit'];
  status: GarageSyncStatus | { kind: 'checking' };
  onEdit(boat: BoatRecord): void;
}) {
  // A single id, so opening one row closes the one that was open.
  const [choosingId, setChoosing] = useState<string | null>(null);
  // Shared by the whole list; a row shows the problem only while its question is open.
  const [hasFailed, setFailed] = useState(false);
  // Null when no boat is in force, which matches no row, so a confirmation then puts that boat in
  // force.
  const activeId = inForce.kind === 'boat' ? inForce.boat.id : null;

  const putInForce = async (boat: BoatRecord) => {
    setFailed(false);
    try {
      // Confirming the boat already in force takes it out. With 'a' active, confirming 'a' saves
      // null and confirming 'b' saves 'b'.
      await setActiveBoat(hostPlatform, userId, boat.id === activeId ? null : boat.id);
      await shadeFirstDraught(hostPlatform, userId);
      // Reached only when both steps above succeed. After a failure the question stays open with
      // its message, ready for another try.
      setChoosing(null);
    } catch (failure) {
      console.warn('[boats] the choice could not be saved', failure);
      setFailed(true);
    }
  };
  if (boats.length === 0) return <EmptyGarage kind={status.kind} />;
  return (
    <ul className={styles.boats}>
      {boats.map((boat) => (
        <BoatRow
          key={boat.id}
          boat={boat}
          inForce={inForce}
          unit={unit}
          isChoosing={choosingId === boat.id}
          problem={hasFailed ? WORDS.notSaved : null}
          onToggle={() => {
            // Without this, a failure from one boat would reappear in the next row that is opened.
            setFailed(false);
            setChoosing(choosingId === boat.id ? null : boat.id);
          }}
          onConfirm={() => void putInForce(boat)}
          onEdit={() => onEdit(boat)}
        />
      ))}
    </ul>
  );
}

function EmptyGarage({ kind }: { kind: GarageSyncStatus['kind'] | 'checking' }) {
  // While the check runs it is not yet known which sentence about the empty list applies, so none
  // is shown.
  if (kind === 'checking') return null;
  // Only a current status lets the list speak for the account; otherwise the words are about being
  // offline or about this place alone.
  if (kind !== 'current') {
    return <p>{kind === 'offline' ? WORDS.emptyOffline : WORDS.emptyHere}</p>;
  }
  return (
    <div>
      <p>{WORDS.emptyCurrent}</p>
      <p className={styles.note}>{WORDS.emptyInvitation}</p>
    </div>
  );
}
