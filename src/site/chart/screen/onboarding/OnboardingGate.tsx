/*
 * Keeps the chart back until no setup step is due. An effect asks `dueStep` for the next step, and
 * the state then chooses between the loading screen, the step's own screen and the children. A
 * finished step writes its preferences and raises `finished`, which runs the effect again to find
 * what follows.
 */
import { lazy, type ReactNode, useEffect, useState } from 'react';
import { listLocalBoats } from '../../../boats/boat-actions.ts';
import { readPreference, writePreference } from '../../../preferences/preference-store.ts';
import { PREFERENCES } from '../../../preferences/table.ts';
import { hostPlatform } from '../../../sync/host-platform.ts';
import { LoadingScreen, WAITS } from '../loading/LoadingScreen.tsx';
import { nextOnboardingStep, type OnboardingStep } from './onboarding-steps.ts';

// Most who open the chart have set it up before.
const OnboardingScreen = lazy(() => import('./OnboardingScreen.tsx'));

/** What a finished step leaves behind, so that it never comes again on this device. */
const DONE = {
  boat: [PREFERENCES.boatPrompted],
  complexity: [PREFERENCES.complexityPrompted, PREFERENCES.complexityChosen],
  syncOffer: [PREFERENCES.syncOffered],
} as const;

/** Shows what is still to be set up, then the chart. */
export default function OnboardingGate({
  userId,
  children,
}: {
  userId: string;
  children: ReactNode;
}) {
  // `undefined` means not yet known, `null` means nothing is left to do.
  const [step, setStep] = useState<OnboardingStep | null | undefined>(undefined);
  const [finished, setFinished] = useState(0);
  useEffect(() => {
    // Drops an answer that arrives after the user changed or the gate was unmounted.
    let isCurrent = true;
    dueStep(userId).then((due) => isCurrent && setStep(due));
    return () => {
      isCurrent = false;
    };
  }, [userId, finished]);
  if (step === undefined) return <LoadingScreen waitingOn={WAITS.setup} />;
  if (step === null) return children;
  const onDone = () => {
    // Must come before the count is raised, because `dueStep` reads these preferences to pass over
    // the step.
    for (const preference of DONE[step]) writePreference(preference, true);
    setFinished((count) => count + 1);
  };
  return <OnboardingScreen step={step} userId={userId} onDone={onDone} />;
}

async function dueStep(userId: string): Promise<OnboardingStep | null> {
  // A failed listing counts as having no boats.
  const boats = await listLocalBoats(hostPlatform, userId).catch(() => []);
  return nextOnboardingStep({
    hasBoat: boats.length > 0,
    boatPrompted: readPreference(PREFERENCES.boatPrompted),
    complexityPrompted: readPreference(PREFERENCES.complexityPrompted),
    complexityChosen: readPreference(PREFERENCES.complexityChosen),
    syncOffered: readPreference(PREFERENCES.syncOffered),
  });
}
