/*
 * Turns the status that choiceStatus derives from a choice and the device into words and buttons.
 * ChoiceState switches on the kind of status; idle, queued and downloading share the default
 * branch, where Progress tells them apart. Most buttons pass through Actions, which adds removal
 * and the question before it; the overnight branch leaves Actions out and so offers no removal.
 * Actions knows packs and the device but no choice, which lets it serve charts outside the
 * catalogue too. The state held here is just whether the question is open and whether a removal
 * runs.
 */
import { type ReactNode, useRef, useState } from 'react';
import { formatBytes } from '../../../lib/format-bytes.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { isUsablePack, type PackRecord } from '../../tiles/packs/pack-record.ts';
import { Button } from '../../ui/Button.tsx';
import { Question } from '../../ui/Question.tsx';
import { type ChoiceStatus, choiceStatus, type DownloadState } from '../choices/choice-status.ts';
import type { OfflineChoice } from '../choices/choices.ts';
import { bytesAboard } from '../choices/packs-apart.ts';
import { failureSentence } from '../offline-sentences.ts';
import { OFFLINE_CHARTS as WORDS } from '../offline-words.ts';
import type { OfflineEndpoints } from '../service/endpoints.ts';
import {
  downloadChoices,
  downloadOvernight,
  overnightBridge,
  pauseChoice,
  removePacks,
} from './choice-actions.ts';
import { OvernightJobStatus } from './OvernightJobStatus.tsx';
import styles from './offline-regions.module.css';

interface ChoiceStateProps {
  choice: OfflineChoice;
  label: string;
  device: DownloadState;
  endpoints: OfflineEndpoints;
  /** A download was started from here. */
  onStart(): void;
  /** What else can be done with the choice, to stand beside it. */
  children?: ReactNode;
}

/** How a choice stands, and the one thing to do about it. */
export function ChoiceState(props: ChoiceStateProps) {
  const { choice, label, device, endpoints, onStart, children } = props;
  // Worked out anew on each render and never stored, so the row follows the device state it is
  // given.
  const status = choiceStatus(choice, device);
  // Without children there is no wrapper either. In the list ChoiceRow passes null, and no empty
  // box is left in the layout.
  const others = children && <div className={styles.actions}>{children}</div>;
  switch (status.kind) {
    // Actions draws its box even with neither children nor packs. With no packs to remove, the
    // branch therefore uses the optional wrapper instead.
    case 'awaiting-republish':
      return (
        <div className={styles.state}>
          <p className={styles.note}>{WORDS.awaitingRepublish}</p>
          {status.packs.length === 0 ? (
            others
          ) : (
            <Actions label={label} packs={status.packs} device={device}>
              {children}
            </Actions>
          )}
        </div>
      );
    // One entry for each job, since a choice can have several member regions and each is queued by
    // itself. The part is named once there is more than one job. The snapshot is tested inside the
    // loop because the child needs it non-null.
    case 'overnight':
      return (
        <>
          {status.jobs.map(
            (job) =>
              device.overnight && (
                <OvernightJobStatus
                  key={job.id}
                  job={job}
                  isOneOfSeveral={status.jobs.length > 1}
                  snapshot={device.overnight}
                  bridge={overnightBridge}
                />
              ),
          )}
          {others}
        </>
      );
    case 'ready':
      return (
        <div className={styles.state}>
          <Aboard>{WORDS.verified}</Aboard>
          <Actions label={label} packs={status.packs} device={device}>
            {children}
          </Actions>
        </div>
      );
    // Idle, queued and downloading end here. A kind added to ChoiceStatus would fall in here as
    // well, and would then have to suit Progress, which accepts these three.
    default: {
      // A download that runs elsewhere gets no pause button. For a queued choice this is false, so
      // waiting can be paused from here too.
      const isElsewhere = status.kind === 'downloading' && status.isElsewhere;
      // Null while queued or downloading. The list of packs handed to Actions is then empty, so
      // nothing can be removed in the middle of a download; the same null swaps the start button
      // for the pause button.
      const idle = status.kind === 'idle' ? status : null;
      return (
        <div className={styles.state}>
          {idle?.isOutdated && <Aboard>{WORDS.outdated}</Aboard>}
          <Progress status={status} total={choice.pmtilesBytes ?? 0} />
          <Actions label={label} packs={idle?.packs ?? []} device={device}>
            {children}
            {idle ? (
              <Button
                look="outline"
                onClick={() => {
                  // The start is reported after something was really queued: downloadChoices
                  // returns false when nobody is signed in or no region is missing, and then
                  // onStart stays uncalled.
                  if (downloadChoices([choice], device, endpoints)) onStart();
                }}
              >
                {START_WORDS[idle.action]}
              </Button>
            ) : (
              !isElsewhere && (
                <Button look="outline" onClick={() => pauseChoice(choice, device.userId ?? '')}>
                  {WORDS.pauseAction}
                </Button>
              )
            )}
            {device.overnight && overnightBridge && (
              <Button
                look="outline"
                onClick={() => void downloadOvernight(choice, device, overnightBridge!)}
              >
                {WORDS.overnight.action}
              </Button>
            )}
          </Actions>
        </div>
      );
    }
  }
}

/**
 * Keyed by the action of the idle status, so a new action there needs its word here.
 */
const START_WORDS = {
  download: WORDS.downloadAction,
  resume: WORDS.resumeAction,
  retry: WORDS.retryAction,
  update: WORDS.updateAction,
} as const;

const Aboard = ({ children }: { children: string }) => (
  <p className={styles.ready}>
    <strong>{WORDS.readyLabel}</strong> · {children}
  </p>
);

/**
 * The order of the tests narrows the type: once queued and downloading have returned, what is left
 * is idle, which alone has failure and kept.
 */
function Progress({
  status,
  total,
}: {
  status: Extract<ChoiceStatus, { kind: 'downloading' | 'queued' | 'idle' }>;
  total: number;
}): ReactNode {
  if (status.kind === 'queued') {
    const { cutOffLabel, queuedLabel } = WORDS.picker;
    return <p role="status">{status.isCutOff ? cutOffLabel : queuedLabel}</p>;
  }
  if (status.kind === 'downloading') {
    return (
      <>
        <p role="status" className={styles.figures}>
          {WORDS.downloadingLabel} · {formatBytes(status.soFar)} / {formatBytes(total)}
        </p>
        <progress max={total} value={Math.min(status.soFar, total)} aria-hidden="true" />
        {status.isElsewhere && <p className={styles.note}>{WORDS.isElsewhere}</p>}
      </>
    );
  }
  // Kept is compared with null and not tested for truth, so a download paused at 0 bytes still
  // says that it is paused. A failure and a paused amount can show together.
  const { failure, kept } = status;
  return (
    <>
      {failure && <p className={styles.failure}>{failureSentence(failure)}</p>}
      {kept !== null && <p>{WORDS.pausedLabel(kept, total)}</p>}
    </>
  );
}

/** What can be done with a choice; removing what lies on the device is asked about first. */
export function Actions({
  label,
  packs,
  device,
  children,
}: {
  label: string;
  packs: readonly PackRecord[];
  device: DownloadState;
  children?: ReactNode;
}) {
  const [asks, setAsks] = useState(false);
  const [isRemoving, setRemoving] = useState(false);
  const [drawsOffline] = usePreference(PREFERENCES.offlineRender);
  // Handed to Question as well, so that it knows the button that opened it.
  const asker = useRef<HTMLButtonElement>(null);
  // The question closes before the wait begins, which brings the button back in its disabled state
  // and keeps a second removal from starting. A failed removal is swallowed, so the button is
  // released in either case.
  const remove = async () => {
    setAsks(false);
    setRemoving(true);
    // The row shows packs that could not be removed.
    await removePacks(device.userId ?? '', packs).catch(() => undefined);
    setRemoving(false);
  };
  // The question takes the place of all the buttons, the children included. Once the packs are
  // gone there is nothing to ask about, and the buttons are drawn instead.
  if (asks && packs.length > 0) {
    const usable = device.packs.filter(isUsablePack);
    // True when this removal leaves no usable pack. With A and B usable, removing A gives false,
    // as B isn't among the packs; removing both gives true. The length test is needed because
    // every() is true for an empty list. The comparison is by identity, so the packs must be the
    // same objects as in device.packs, not copies.
    const isLastUsable = usable.length > 0 && usable.every((pack) => packs.includes(pack));
    return (
      <Question
        title={WORDS.removeConfirmTitle(label)}
        keep={WORDS.keepAction}
        act={WORDS.removeConfirmAction}
        onKeep={() => setAsks(false)}
        onAct={() => void remove()}
        asker={asker}
        actTestId="offline.removeConfirm"
      >
        {WORDS.removeConfirmBody(bytesAboard(packs), isLastUsable, drawsOffline)}
      </Question>
    );
  }
  return (
    <div className={styles.actions}>
      {children}
      {packs.length > 0 && (
        <Button ref={asker} look="outline" disabled={isRemoving} onClick={() => setAsks(true)}>
          {WORDS.removeAction}
        </Button>
      )}
    </div>
  );
}
