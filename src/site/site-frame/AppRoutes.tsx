import type { ComponentType, ReactNode } from 'react';
import { BrowserRouter, matchPath, Navigate, Route, Routes, useLocation } from 'react-router';
import '../addresses/step-back.ts';
import NotFoundPage from '../pages/NotFound.tsx';
import { HasScreenContext } from '../ui/has-screen.ts';
import { loadAhead, loadPartsAhead } from '../ui/loaded-later.tsx';
import { ChartLinkListener } from './ChartLinkListener.tsx';
import { KeptColours } from './KeptColours.tsx';
import { lazyScreen } from './lazy-screen.tsx';
import { BusyPage, RouteSuspense } from './RouteSuspense.tsx';
import { hasScreen, ROUTES, type SiteRoute } from './route-table.ts';
import { ScrollOnArrival } from './ScrollOnArrival.tsx';
import { SiteFrame, SiteLayout } from './SiteLayout.tsx';

const AuthScope = lazyScreen(() => import('./AuthScope.tsx'));

type ScreenRoute = Extract<SiteRoute, { screen: unknown }>;

const isScreen = (route: SiteRoute): route is ScreenRoute => 'screen' in route;

const SCREENS = ROUTES.filter(isScreen).map((route) => ({
  ...route,
  ...lazyScreen(route.screen),
}));

// Somebody who signs in is about to go on; these screens are small.
for (const { auth, preload } of SCREENS) if (auth) loadAhead(preload);

export const AppRoutes = () => (
  <HasScreenContext value={hasScreen}>
    <BrowserRouter>
      <ChartLinkListener />
      <KeptColours />
      <Routes>
        <Route
          element={
            <RouteSuspense fallback={<BusyFrame />}>
              <AuthScope.Screen />
            </RouteSuspense>
          }
        >
          {screenRoutes((route) => route.auth === true && !route.site)}
          <Route element={<SiteLayout />}>
            {screenRoutes((route) => route.auth === true && route.site === true)}
          </Route>
        </Route>
        <Route element={<SiteLayout />}>
          {screenRoutes((route) => !route.auth)}
          {/* It comes with the entry: whoever is lost needn't wait to be told. */}
          <Route path="*" element={<Arriving Screen={NotFoundPage} />} />
        </Route>
        {ROUTES.map(
          (route) =>
            'redirect' in route && (
              <Route
                key={route.path}
                path={route.path}
                element={<KeepQueryRedirect to={route.redirect} />}
              />
            ),
        )}
      </Routes>
    </BrowserRouter>
  </HasScreenContext>
);

const SETTLED_MS = 1500;

const routeOf = (path: string) => SCREENS.find((route) => matchPath(route.path, path));

/** The page as it will stand, without its screen. */
function BusyFrame() {
  const { pathname } = useLocation();
  if (!routeOf(pathname)?.site) return <BusyPage />;
  return (
    <SiteFrame>
      <BusyPage />
    </SiteFrame>
  );
}

/** Fetches the code of the address's screen. */
export async function preloadScreen(path: string): Promise<void> {
  const route = routeOf(path);
  // A failure shows when the screen itself is drawn.
  await Promise.allSettled([route?.preload(), route?.auth && AuthScope.preload()]);
  if (route?.auth && !route.loadsAhead) setTimeout(loadPartsAhead, SETTLED_MS);
}

/** Leads to the same page at its new address; Back does not return to the old one. */
export function KeepQueryRedirect({ to }: { to: string }) {
  const { search, hash } = useLocation();
  return <Navigate to={to + search + hash} replace />;
}

function screenRoutes(belongs: (route: ScreenRoute) => boolean): ReactNode {
  return SCREENS.filter(belongs).map(({ path, Screen }) => (
    <Route key={path} path={path} element={<Arriving Screen={Screen} />} />
  ));
}

const Arriving = ({ Screen }: { Screen: ComponentType }) => (
  <RouteSuspense>
    <Screen />
    <ScrollOnArrival />
  </RouteSuspense>
);
