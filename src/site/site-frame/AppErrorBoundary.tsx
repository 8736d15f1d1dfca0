import { Component, type ReactNode } from 'react';
import { Button } from '../ui/Button.tsx';
import styles from './frame.module.css';

/** Stands in for the whole client once something in it could not be drawn. */
export class AppErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch() {
    reportPageFailed();
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <div className={styles.failed} role="alert">
        <h1>Something went wrong</h1>
        <p>An unexpected error occurred. Reloading usually fixes it.</p>
        <Button onClick={() => location.reload()}>Reload page</Button>
      </div>
    );
  }
}

/**
 * Lets the desktop application decide how to recover. The bridge is asked for this one operation
 * directly: a page in trouble reports it also when the rest of the bridge is incomplete.
 */
export function reportPageFailed(): void {
  try {
    const { zuruDevivor: bridge } = globalThis as {
      zuruDevivor?: { recovery?: { pageFailed?: unknown } };
    };
    const pageFailed = bridge?.recovery?.pageFailed;
    if (typeof pageFailed === 'function') pageFailed();
  } catch {
    // A failure to report the failure has nowhere to go.
  }
}
