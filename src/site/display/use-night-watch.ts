import { useLayoutEffect, useMemo } from 'react';
import { nightWatchStage, redNightAtNight, type SkyReading } from '../daylight/night-watch.ts';
import { pauseStillHolds } from '../daylight/sun-band.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { useRevealed, type Watched } from './use-revealed.ts';

/** Lets the chart's controls step back in the dark, and red night come and go with the night. */
export function useNightWatch({
  sky,
  isRedNight,
  setRedNight,
  openPanel,
}: {
  sky: SkyReading;
  isRedNight: boolean;
  setRedNight(isOn: boolean): void;
  openPanel: Watched;
}) {
  const [enabled] = usePreference(PREFERENCES.nightWatch);
  const [bringsRedNight] = usePreference(PREFERENCES.nightWatchRedNight);
  const [thinsDetail] = usePreference(PREFERENCES.nightWatchThinDetail);
  const [pause, setPause] = usePreference(PREFERENCES.nightWatchPause);
  const [record, setRecord] = usePreference(PREFERENCES.nightWatchNight);
  const stage = useMemo(() => nightWatchStage(enabled, pause, sky), [enabled, pause, sky]);

  // Before the next picture, so that none is brighter than it should be.
  useLayoutEffect(() => {
    if (pause && !pauseStillHolds(pause, sky.band, sky.at, sky.place)) setPause(null);
  }, [pause, setPause, sky]);
  useLayoutEffect(() => {
    const step = redNightAtNight(stage === 'night' && bringsRedNight, isRedNight, record, sky);
    if (step.record !== record) setRecord(step.record);
    if (step.redNight !== null) setRedNight(step.redNight);
  }, [stage, bringsRedNight, isRedNight, record, setRecord, sky, setRedNight]);

  const isRevealed = useRevealed(stage === 'night', openPanel);
  return useMemo(
    () => ({
      stage,
      isPaused: pause !== null && pause.band === sky.band,
      isRevealed,
      thinsDetail: stage === 'night' && thinsDetail,
      /** Shows everything until the light changes. */
      pause: () => sky.band && setPause({ band: sky.band, at: Date.now() }),
      resume() {
        setPause(null);
        setRecord(null);
      },
      /** The user has switched red night, so that it stays as it is for this night. */
      leaveRedNight: () => record?.owned && setRecord({ ...record, owned: false }),
    }),
    [stage, pause, setPause, sky, isRevealed, thinsDetail, record, setRecord],
  );
}
