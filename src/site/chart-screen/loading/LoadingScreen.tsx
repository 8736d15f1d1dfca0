import { hostWords } from '../../device/host-words.ts';
import { useLoadWatchdog } from '../../map/loading/use-load-watchdog.ts';
import { LogoMark } from '../../ui/BrandMarks.tsx';
import { Button } from '../../ui/Button.tsx';
import styles from './LoadingScreen.module.css';

/** What the chart page waits on, as its loading screens name it. */
export const WAITS = {
  signIn: 'your sign-in',
  acknowledgement: 'your acknowledgement',
  setup: `${hostWords.thisHostPossessive} chart setup`,
  software: 'the chart software',
} as const;

/** Nothing for a short wait, a note for a long one, and a way out of one that has failed. */
export function LoadingScreen({
  waitingOn,
  pace = 'fast',
  onReload = () => location.reload(),
}: {
  waitingOn: string;
  pace?: 'fast' | 'slow';
  onReload?: () => void;
}) {
  const { verdict, error } = useLoadWatchdog(waitingOn);
  if (verdict === 'stopped') {
    return (
      <div className={styles.screen} role="alert">
        <div className={styles.card}>
          <LogoMark size={28} />
          <h1>ZAVO could not finish opening the chart</h1>
          <p>
            Checking {waitingOn} has not answered. No chart has been loaded — this screen is a fault
            in the app, not information about the water.
          </p>
          <Button onClick={onReload}>Reload</Button>
          <a href="/account">Manage your account</a>
          {error && <code>{error}</code>}
        </div>
      </div>
    );
  }
  const isQuiet = verdict === 'working' && pace === 'fast';
  return (
    <div className={styles.screen} aria-busy="true" data-placeholder={isQuiet || undefined}>
      {!isQuiet && (
        <div className={styles.note} role="status">
          <LogoMark size={28} />
          <p>
            {verdict === 'slow' ? 'Still checking' : 'Loading'} {waitingOn}… The chart has not
            loaded yet.
          </p>
        </div>
      )}
    </div>
  );
}
