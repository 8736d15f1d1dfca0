import { createRoot } from 'react-dom/client';
import { AppErrorBoundary } from './shell/AppErrorBoundary.tsx';
import { AppRoutes, preloadScreen } from './shell/AppRoutes.tsx';
import { hydrateDurablePrefs } from './sync/durable-prefs.ts';
import './ui/tokens.css';
import './ui/eink.css';
import './ui/base.css';

function renderApp(): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('The page has no element to draw into.');
  createRoot(root).render(
    <AppErrorBoundary>
      <AppRoutes />
    </AppErrorBoundary>,
  );
}

// In the desktop application a preference that local storage has lost comes back first.
Promise.allSettled([hydrateDurablePrefs(), preloadScreen(location.pathname)]).then(renderApp);
