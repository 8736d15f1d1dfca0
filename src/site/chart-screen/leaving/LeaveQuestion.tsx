import { useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { useLocation } from 'react-router';
import { useAisSight } from '../../ais/ais-context.tsx';
import { isSounding } from '../../ais/alarms/alerts.ts';
import { useAwakeForWatch, useNeededWatch } from '../../ais/needed-watch.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { unsavedForms } from '../../chart-frame/panels/hold-panel.tsx';
import { useLogbook } from '../../logbook/logbook-context.tsx';
import { useManOverboard } from '../../man-overboard/use-man-overboard.ts';
import { useLeg } from '../../navigation/use-navigator.ts';
import { Button } from '../../ui/Button.tsx';
import { Dialog } from '../../ui/Dialog.tsx';
import { useStoreValue } from '../../ui/use-store-value.ts';
import { answerStep, holdChart, noteAddress, stepAsked } from './leave-chart.ts';
import { endsAsleep, lossesByLeaving, LEAVING_WORDS as WORDS } from './leaving-words.ts';

/** Asks before the user leaves the chart while something stands that ends with it. */
export function LeaveQuestion() {
  const { goToPage } = useChartScreen();
  const location = useLocation();
  const isOverboard = useManOverboard().mark !== null;
  const standing = {
    alarms: useAisSight(({ alerts }) => alerts.alerts.filter(isSounding).length, 0),
    isWatched: useNeededWatch(),
    isOverboard,
    isNavigating: useLeg() !== null,
    isRecording: useLogbook().phase === 'recording',
    isTyping: useStoreValue(unsavedForms) > 0,
  };
  useAwakeForWatch(endsAsleep(standing));
  const losses = lossesByLeaving(standing);
  const lossesNow = useEffectEvent(() => losses);
  useEffect(() => holdChart(() => lossesNow(), goToPage), [goToPage]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the browser's address changes with the router's
  useLayoutEffect(noteAddress, [location]);
  // The way back to who has just fallen overboard would lie behind the question.
  useEffect(() => {
    if (isOverboard) answerStep(false);
  }, [isOverboard]);
  const asked = useStoreValue(stepAsked);
  if (!asked) return null;
  return (
    <Dialog
      title={WORDS.title}
      onClose={() => answerStep(false)}
      actions={
        <>
          <Button onClick={() => answerStep(false)}>{WORDS.stay}</Button>
          <Button look="outline" data-testid="chart.leave" onClick={() => answerStep(true)}>
            {WORDS.leave}
          </Button>
        </>
      }
    >
      {asked.losses.map((loss) => (
        <p key={loss}>{loss}</p>
      ))}
    </Dialog>
  );
}
