import type { TileProgress } from '../../../lib/map/tile-progress.ts';
import { LogoMark } from '../../ui/BrandMarks.tsx';
import { Button } from '../../ui/Button.tsx';
import { NOT_FOR_NAVIGATION_SENTENCE } from '../../ui/NavDisclaimer.tsx';
import type { ChartCanvasState } from '../canvas/ChartCanvas.tsx';
import styles from './BootScreen.module.css';
import type { LoadVerdict } from './load-watch.ts';
import { type ActivityMilestone, type ActivitySummary, clausesOf } from './milestones.ts';
import { useLoadWatchdog } from './use-load-watchdog.ts';

export interface BootMilestones {
  /** Whether the provider of tile tokens is there. */
  provider: boolean;
  step: ChartCanvasState['bootStep'] | null;
  tiles: TileProgress | null;
}

const BOOT_IDS: readonly string[] = ['chart.mint', 'chart.boot'];
const CHART_IDS: readonly string[] = [...BOOT_IDS, 'chart.tiles'];

/** A text that changes whenever the chart has got further. */
export const bootProgressKey = ({ provider, step, tiles }: BootMilestones): string =>
  [
    provider ? 'provider' : '-',
    step ?? '-',
    tiles && tiles.phase !== 'unavailable' ? `${tiles.run}/${tiles.settled}` : '-',
  ].join('|');

/** What has kept the chart from opening; null while it may still open. */
export function bootFailures(
  { failed }: ActivitySummary,
  { verdict }: LoadVerdict,
): ActivityMilestone[] | null {
  const boot = failed.filter(({ id }) => BOOT_IDS.includes(id));
  if (verdict === 'stopped') return failed.filter(({ id }) => CHART_IDS.includes(id));
  return boot.length > 0 ? boot : null;
}

export function bootStatus({ busy }: ActivitySummary, { verdict }: LoadVerdict): string {
  const labels = busy.map(({ shortLabel }) => shortLabel).join(' · ');
  if (verdict === 'slow') return labels ? `Still opening · ${labels}` : 'Still opening';
  return labels || 'Opening';
}

/** Covers the chart until it can be read, or says that it can't be opened. */
export function BootScreen({
  summary,
  milestones,
  recorder,
  onReload,
}: {
  summary: ActivitySummary;
  milestones: BootMilestones;
  /** What the passage recorder is doing, in its own words. */
  recorder: string | null;
  onReload?: () => void;
}) {
  const verdict = useLoadWatchdog(bootProgressKey(milestones));
  const failures = bootFailures(summary, verdict);
  if (failures) {
    return (
      <BootFailure
        clauses={clausesOf(failures)}
        detail={verdict.error}
        recorder={recorder}
        onReload={onReload}
      />
    );
  }
  return (
    <div className={styles.screen} data-testid="chart.boot" aria-busy="true">
      <div className={styles.scene} aria-hidden="true">
        <span className={styles.buoy}>
          <span className={styles.beacon} />
          <LogoMark size={44} />
        </span>
        {WAVES.map((band) => (
          <svg
            key={band}
            aria-hidden="true"
            className={styles[band]}
            viewBox="0 0 600 52"
            preserveAspectRatio="none"
          >
            <path d={WAVE_LINE} />
          </svg>
        ))}
      </div>
      <h1>Bootin’ up</h1>
      <p role="status">{bootStatus(summary, verdict)}…</p>
      <p className={styles.safety}>{NOT_FOR_NAVIGATION_SENTENCE}</p>
    </div>
  );
}

const WAVES = ['back', 'middle', 'front'] as const;
const WAVE_LINE = `M0 26${'q25 -18 50 0t50 0'.repeat(6)}V52H0Z`;

const PASSAGE_NOTES: Readonly<Record<string, string>> = {
  recording:
    'Your passage is open. Reloading keeps it, with a gap in the track for the time the app takes to reopen.',
  paused: 'Your passage is open and paused. Reloading keeps it.',
};

export function BootFailure({
  clauses,
  detail,
  recorder,
  onReload = () => location.reload(),
}: {
  clauses: string;
  detail: string | null;
  recorder: string | null;
  onReload?: () => void;
}) {
  const passage = PASSAGE_NOTES[recorder ?? ''];
  return (
    <div className={styles.screen} role="alert" data-testid="chart.bootFailure">
      <div className={styles.card}>
        <LogoMark size={26} />
        <h1>ZAVO could not {clauses || 'finish opening the chart'}</h1>
        <p>
          No chart has been loaded. This screen is a fault in the app, not information about the
          water.
        </p>
        {passage && <p>{passage}</p>}
        <Button onClick={onReload}>Reload</Button>
        <a href="/account">Manage your account</a>
        {detail && <code>{detail}</code>}
        <p className={styles.safety}>{NOT_FOR_NAVIGATION_SENTENCE}</p>
      </div>
    </div>
  );
}
