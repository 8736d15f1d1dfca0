import { type ComponentType, lazy, type ReactNode } from 'react';
import { BrowserRouter, matchPath, Navigate, Route, Routes, useLocation } from 'react-router';
import { ChartLinkListener } from './ChartLinkListener.tsx';
import { HasScreenContext } from './has-screen.ts';
import { RouteSuspense } from './RouteSuspense.tsx';
import { hasScreen, ROUTES, type SiteRoute } from './route-table.ts';
import { ScrollOnArrival } from './ScrollOnArrival.tsx';
import { SiteLayout } from './SiteLayout.tsx';

const loadAuthScope = () => import('../auth/AuthScope.tsx');
const AuthScope = lazy(loadAuthScope);

type ScreenRoute = Extract<SiteRoute, { screen: unknown }>;

const isScreen = (route: SiteRoute): route is ScreenRoute => 'screen' in route;

const SCREENS = ROUTES.filter(isScreen).map((route) => ({ ...route, Screen: lazy(route.screen) }));

export const AppRoutes = () => (
  <HasScreenContext value={hasScreen}>
    <BrowserRouter>
      <ChartLinkListener />
      <Routes>
        <Route
          element={
            <RouteSuspense>
              <AuthScope />
            </RouteSuspense>
          }
        >
          {screenRoutes((route) => route.auth === true && !route.site)}
          <Route element={<SiteLayout />}>
            {screenRoutes((route) => route.auth === true && route.site === true)}
          </Route>
        </Route>
        <Route element={<SiteLayout />}>{screenRoutes((route) => !route.auth)}</Route>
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

/** Starts fetching what the page's address needs, before anything is drawn. */
export function preloadScreen(path: string): void {
  const route = SCREENS.find((candidate) => matchPath(candidate.path, path));
  if (!route) return;
  // A failure shows when the screen itself is asked for.
  if (route.auth) loadAuthScope().catch(() => undefined);
  route.screen().catch(() => undefined);
}

/** The same place under another address; Back does not return to the old one. */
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
