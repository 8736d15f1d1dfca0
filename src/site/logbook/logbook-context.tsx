import {
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useReportToMenu } from '../chart-frame/feature-reports.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { useBoatPosition } from '../position/use-boat-position.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import type { AccountList } from '../records/account-list.ts';
import { useAccountValue } from '../records/use-account-value.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { neededContext } from '../ui/needed-context.ts';
import { useHostRecording } from './host-recording.ts';
import { passageBook } from './passage-book.ts';
import { passageTuningFor } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';
import { PassageRecorder, type RecorderState } from './passage-recorder.ts';
import { loggedPassages, passageStore } from './passage-store.ts';
import type { PassageSummary } from './passage-summary.ts';
import { createRecordedTrail } from './recorded-trail.ts';

const store = passageStore(hostPlatform);
const UNREAD: AccountList<PassageSummary> = { state: 'unread', records: [] };

/** Stays the same from fix to fix; what grows with each is `useOpenPassage`. */
export interface Logbook extends Pick<RecorderState, 'phase' | 'notice' | 'failed'> {
  recorder: PassageRecorder;
  /** Passages that have ended, the newest first. */
  passages: readonly PassageSummary[];
  /** The passage that the user looks at. */
  shown: PassageSummary | null;
  show(id: string | null): void;
  /** The desktop application serves the boat's phones. */
  isHosting: boolean;
}

export const [LogbookContext, useLogbook] = neededContext<Logbook>(
  'Only the chart screen has a logbook',
);

/** Records for as long as the chart screen is there, whatever else is open. */
export function LogbookProvider({ children }: { children: ReactNode }) {
  const { userId, isIdle, panels } = useChartScreen();
  const position = useBoatPosition();
  const recorder = useMemo(() => {
    const book = passageBook(userId, () => passageTuningFor(position.tuning));
    return new PassageRecorder({ book, position, now: Date.now });
  }, [userId, position]);
  useEffect(() => recorder.open(), [recorder]);
  const { phase, notice, failed } = useSyncExternalStore(
    recorder.state.subscribe,
    recorder.state.get,
  );
  // The logbook is read only once the first chart is drawn.
  const showsLogbook = useIsOpen(panels, 'logbook');
  const isRead = isIdle || showsLogbook;
  const { state: read, records } = useAccountValue(store.watch, isRead ? userId : null, UNREAD);
  const passages = useMemo(() => loggedPassages(records), [records]);
  const [shownId, show] = useState<string | null>(null);
  const shown = passages.find(({ id }) => id === shownId) ?? null;

  const isUnread = failed || read !== 'read';
  useReportToMenu(
    'recorder',
    useMemo(() => ({ phase, failed: isUnread, passages }), [phase, isUnread, passages]),
  );
  const readWhole = useCallback((id: string) => store.get(userId, id), [userId]);
  const isHosting = useHostRecording(recorder, read === 'read' ? passages : null, readWhole);
  const logbook = useMemo(
    () => ({ phase, notice, failed, recorder, passages, shown, show, isHosting }),
    [phase, notice, failed, recorder, passages, shown, isHosting],
  );
  return <LogbookContext value={logbook}>{children}</LogbookContext>;
}

/** A passage with all its points, once they are read. */
export function useWholePassage(id: string): PassageRecord | null {
  const { userId } = useChartScreen();
  const [passage, setPassage] = useState<PassageRecord | null>(null);
  useEffect(() => {
    let isWanted = true;
    store.get(userId, id).then(
      (read) => isWanted && setPassage(read),
      (failure) => console.warn('[passage] the device could not read a track', failure),
    );
    return () => {
      isWanted = false;
    };
  }, [userId, id]);
  return passage?.id === id ? passage : null;
}

/** The passage that is being recorded, as it grows. */
export function useOpenPassage(): PassageRecord | null {
  const { state } = useLogbook().recorder;
  return useSyncExternalStore(state.subscribe, () => state.get().open);
}

const NO_TRACK: never[] = [];

/** The track of the passage that is being recorded, in pieces, unless the user has hidden it. */
export function useRecordedTrail() {
  const open = useOpenPassage();
  const [isWanted] = usePreference(PREFERENCES.trackTrail);
  const [trailOf] = useState(createRecordedTrail);
  return useMemo(() => (open && isWanted ? trailOf(open) : NO_TRACK), [open, isWanted, trailOf]);
}
