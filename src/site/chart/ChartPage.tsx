import { lazy, Suspense, useEffect, useState } from 'react';
import { Navigate, useLocation } from 'react-router';
import { useMirlAuth } from '../auth/MirlAuthContext.tsx';
import { parseChartView } from '../chart-address.ts';
import { usePageMeta } from '../pages/use-page-meta.ts';
import { signInPathWithReturn } from '../return-to.ts';
import { createMirlTokenProvider, DEFAULT_REGION } from '../tiles/mirl-tile-token.ts';
import { armOfflineShell, registerTileWorker } from '../tiles/tile-worker.ts';
import styles from './ChartPage.module.css';
import type { ChartCanvasProps } from './canvas/ChartCanvas.tsx';

const loadCanvas = () => import('./canvas/ChartCanvas.tsx');
const ChartCanvas = lazy(loadCanvas);

/** The chart of whoever is signed in. */
export default function ChartPage() {
  usePageMeta({
    path: '/app/chart',
    title: 'Chart — DUDAriva',
    description:
      'Official ENC charts for situational awareness only. Not for primary navigation, not SOLAS-compliant.',
  });
  useEffect(() => {
    registerTileWorker();
    armOfflineShell();
    // The renderer is large; it comes while the sign-in is looked up. A failure shows when it is drawn.
    loadCanvas().catch(() => undefined);
  }, []);
  const { user, loading } = useMirlAuth();
  const { pathname, search } = useLocation();
  if (loading) return null;
  if (!user) return <Navigate to={signInPathWithReturn(pathname + search)} replace />;
  return <UserChart key={user.id} userId={user.id} />;
}

function UserChart({ userId }: { userId: string }) {
  const [provider] = useState(() => createMirlTokenProvider(userId));
  const { search } = useLocation();
  const [initialView] = useState((): ChartCanvasProps['initialView'] => {
    const view = parseChartView(search);
    return view ? { center: [view.lon, view.lat], zoom: view.zoom } : undefined;
  });
  return (
    <main className={styles.page}>
      <Suspense>
        <ChartCanvas
          tokenProvider={provider}
          region={DEFAULT_REGION}
          initialView={initialView}
          land
          base
        />
      </Suspense>
    </main>
  );
}
