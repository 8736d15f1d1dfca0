import { lazy, type ReactNode, useEffect, useRef, useState } from 'react';
import { withinMs } from '../../../lib/within-ms.ts';
import { listLocalBoats } from '../../boats/boat-actions.ts';
import { readPreference, writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { LoadingScreen, WAITS } from '../loading/LoadingScreen.tsx';
import {
  nextOnboardingStep,
  type OnboardingFacts,
  type OnboardingStep,
} from './onboarding-steps.ts';

// Most who open the chart have set it up before.
const OnboardingScreen = lazy(() => import('./OnboardingScreen.tsx'));

/** A slow account must not keep anybody from the chart. */
const ACCOUNT_WAIT_MS = 5_000;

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
  const [step, setStep] = useState<OnboardingStep | null | undefined>(undefined);
  const [finished, setFinished] = useState(0);
  const account = useRef<Promise<AccountSetUp | null>>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a finished step leaves the next
  useEffect(() => {
    let isCurrent = true;
    const askAccount = () => {
      account.current ??= bringFromAccount(userId);
      return account.current;
    };
    void dueStep(userId, askAccount).then((due) => isCurrent && setStep(due));
    return () => {
      isCurrent = false;
    };
  }, [userId, finished]);
  if (step === undefined) return <LoadingScreen waitingOn={WAITS.setup} />;
  if (step === null) return children;
  const onDone = () => {
    for (const preference of DONE[step]) writePreference(preference, true);
    setFinished((count) => count + 1);
  };
  return <OnboardingScreen step={step} userId={userId} onDone={onDone} />;
}

/** Whoever has set up another device, and syncs, isn't asked again: the answers would replace theirs. */
async function dueStep(
  userId: string,
  askAccount: () => Promise<AccountSetUp | null>,
): Promise<OnboardingStep | null> {
  const step = nextOnboardingStep(await readFacts(userId));
  if (step === null) return step;
  const account = await askAccount();
  if (!account) return step;
  // Kept, since the next visit may have no network to ask over.
  writePreference(PREFERENCES.syncOffered, true);
  if (account.hasComplexity) writePreference(PREFERENCES.complexityChosen, true);
  return nextOnboardingStep(await readFacts(userId));
}

interface AccountSetUp {
  /** True also when the chosen detail is the one that a new device starts with. */
  hasComplexity: boolean;
}

/** Fetches boats and settings. Null when they don't follow the account, or it can't be reached. */
async function bringFromAccount(userId: string): Promise<AccountSetUp | null> {
  const sync = async () => {
    const [{ requestSettingsSync }, { isSetElsewhere }] = await Promise.all([
      import('../../sync/settings/request-settings-sync.ts'),
      import('../../sync/settings/settings-store.ts'),
    ]);
    const { ok, reason } = await requestSettingsSync();
    if (!ok || reason !== undefined) return null;
    return { hasComplexity: await isSetElsewhere(hostPlatform, userId, 'chart.complexity') };
  };
  return withinMs(ACCOUNT_WAIT_MS, sync(), () => null).catch(() => null);
}

async function readFacts(userId: string): Promise<OnboardingFacts> {
  const boats = await listLocalBoats(hostPlatform, userId).catch(() => []);
  return {
    hasBoat: boats.length > 0,
    boatPrompted: readPreference(PREFERENCES.boatPrompted),
    complexityPrompted: readPreference(PREFERENCES.complexityPrompted),
    complexityChosen: readPreference(PREFERENCES.complexityChosen),
    syncOffered: readPreference(PREFERENCES.syncOffered),
  };
}
