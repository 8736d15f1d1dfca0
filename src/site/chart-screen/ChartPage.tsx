import { lazy, Suspense, useCallback, useEffect } from 'react';
import { Navigate, useLocation, useNavigate } from 'react-router';
import { DEFAULT_REGION } from '../../portrayal/catalogue/tile-sets.ts';
import { chartRoutePath } from '../addresses/chart-address.ts';
import { signInPathWithReturn } from '../addresses/return-to.ts';
import { APP_STORE_URL } from '../addresses/site-links.ts';
import { useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { catchDroppedFiles } from '../chart-frame/dropped-files.ts';
import { useStartingColours } from '../display/use-starting-colours.ts';
import { armOfflineShell, registerTileWorker } from '../tiles/tile-worker.ts';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { useChartUrlBinding } from './address/use-chart-url-binding.ts';
import { useSmartAppBanner } from './address/use-smart-app-banner.ts';
import { NavigationAcknowledgement } from './gates/NavigationAcknowledgement.tsx';
import { LoadingScreen, WAITS } from './loading/LoadingScreen.tsx';
import { OpenInAppControl } from './open-in-app/OpenInAppControl.tsx';

const OnboardingGate = lazy(() => import('./onboarding/OnboardingGate.tsx'));
const ChartSurface = lazy(() => import('./ChartSurface.tsx'));

registerTileWorker();
armOfflineShell();

const forcesRedNight = (search: string): boolean =>
  new URLSearchParams(search).get('theme') === 'rednight';

/** The chart of whoever is signed in, has been told what it is not, and has set it up. */
export default function ChartPage() {
  usePageMeta({
    path: '/app/chart',
    title: 'Chart — DUDAriva',
    description:
      'Official ENC charts for situational awareness only. Not for primary navigation, not SOLAS-compliant.',
  });
  const { user, loading } = useMirlAuth();
  const { pathname, search } = useLocation();
  useSmartAppBanner(chartRoutePath(search), APP_STORE_URL);
  useStartingColours(forcesRedNight(search));
  useEffect(catchDroppedFiles, []);
  if (loading) return <LoadingScreen waitingOn={WAITS.signIn} />;
  if (!user) return <Navigate to={signInPathWithReturn(pathname + search)} replace />;
  return (
    // Whoever signs in meanwhile, in another tab, has a gate of their own.
    <NavigationAcknowledgement key={user.id}>
      <Suspense fallback={<LoadingScreen waitingOn={WAITS.software} pace="slow" />}>
        <OnboardingGate key={user.id} userId={user.id}>
          <UserChart userId={user.id} />
          <OpenInAppControl search={search} urlForcesRedNight={forcesRedNight(search)} />
        </OnboardingGate>
      </Suspense>
    </NavigationAcknowledgement>
  );
}

function UserChart({ userId }: { userId: string }) {
  const { search } = useLocation();
  const { endSession } = useMirlAuth();
  const navigate = useNavigate();
  const urlBinding = useChartUrlBinding();
  const goToPage = useCallback((path: string) => void navigate(path), [navigate]);
  return (
    <ChartSurface
      userId={userId}
      region={DEFAULT_REGION}
      urlBinding={urlBinding}
      redNightForcedByUrl={forcesRedNight(search)}
      // The sign-in page would send somebody who is signed in straight back.
      onSignIn={() => void endSession()}
      onNavigate={goToPage}
    />
  );
}
