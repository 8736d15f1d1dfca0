import { useEffect, useMemo, useState } from 'react';
import { readDatabaseBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { ChartBanner } from '../../chart-frame/controls/ChartBanner.tsx';
import { onRecordChange } from '../../records/record-changes.ts';
import { onDatabaseEnd } from '../../storage/browser-database.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { pageLocalStorage, safeLocalTexts } from '../../storage/local-storage.ts';
import { whenIdle } from '../../ui/when-idle.ts';
import { KEPT_NAMESPACES, KeptRecords, type RecordsLoss } from './kept-records.ts';
import { LOSS_WORDS, lossSentence } from './kept-words.ts';

/** Changes often come several at a time, so counting waits this long after one. */
const COUNT_AFTER_MS = 2_000;

/** Says what has gone of the user's own records without their doing. */
export function LostRecords() {
  const { userId } = useChartScreen();
  const [loss, setLoss] = useState<RecordsLoss | null>(null);
  const kept = useMemo(
    () =>
      new KeptRecords(
        {
          platform: hostPlatform,
          texts: safeLocalTexts(pageLocalStorage()),
          bridge: readDatabaseBridge(),
          now: Date.now,
        },
        userId,
      ),
    [userId],
  );
  useEffect(() => {
    let isWanted = true;
    let counting: ReturnType<typeof setTimeout> | undefined;
    const count = () => void kept.count().catch(() => undefined);
    const endChanges = onRecordChange((change) => {
      if (change.userId !== userId || !KEPT_NAMESPACES.includes(change.namespace)) return;
      clearTimeout(counting);
      counting = setTimeout(count, COUNT_AFTER_MS);
    });
    const check = (when?: { underway: boolean }) =>
      void kept.check(when).then((found) => isWanted && setLoss(found));
    const callOff = whenIdle(() => check());
    // On a computer that is never switched off, damage shows under the open chart.
    const endWatch = onDatabaseEnd(() => check({ underway: true }));
    return () => {
      isWanted = false;
      callOff();
      endWatch();
      endChanges();
      clearTimeout(counting);
    };
  }, [kept, userId]);
  return (
    loss && (
      <ChartBanner
        message={lossSentence(loss)}
        onDismiss={() => {
          kept.dismiss();
          setLoss(null);
        }}
        dismissLabel={LOSS_WORDS.dismiss}
        testId="chart.lostRecords"
      />
    )
  );
}
