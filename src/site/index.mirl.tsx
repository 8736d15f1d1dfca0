import { createRoot } from 'react-dom/client';
import { withinMs } from '../lib/within-ms.ts';
import { AppErrorBoundary } from './site-frame/AppErrorBoundary.tsx';
import { AppRoutes, preloadScreen } from './site-frame/AppRoutes.tsx';
import { besideKeptText } from './site-frame/kept-text.ts';
import { hydrateDurablePrefs } from './storage/durable-prefs.ts';
import './ui/tokens.css';
import './ui/eink.css';
import './ui/base.css';

function renderApp(): void {
  const root = document.getElementById('root');
  if (!root) throw new Error('The page has no element to draw into.');
  createRoot(besideKeptText(root)).render(
    <AppErrorBoundary>
      <AppRoutes />
    </AppErrorBoundary>,
  );
}

/** A screen whose code is at hand is the first thing drawn; others come into their frame. */
const AT_HAND_MS = 100;
const screenCode = withinMs(AT_HAND_MS, preloadScreen(location.pathname), () => undefined);

// In the desktop application a preference that local storage has lost comes back first.
void Promise.allSettled([hydrateDurablePrefs(), screenCode]).then(renderApp);
