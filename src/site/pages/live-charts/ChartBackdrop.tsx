/*
 * Lays the opening content of a page over a decorative live chart, whose code is fetched late and
 * only where it may run. The hook hands over the chart component or null; once mounted, the chart
 * reports its status and credits through callbacks, and these decide whether it stays and whom the
 * credits line names. Content and disclaimer are rendered in every case.
 */
import {
  type ComponentProps,
  type ComponentType,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react';
import { classes } from '../../ui/classes.ts';
import { NAV_DISCLAIMER_TEXT } from '../../ui/NavDisclaimer.tsx';
import {
  heroAllowed,
  pageHasLoaded,
  prefersReducedMotion,
  whenNearAndIdle,
} from '../common/hero-gate.ts';
import styles from './ChartBackdrop.module.css';
import type HeroChartType from './HeroChart.tsx';
import type { HeroMapStatus } from './hero-status.ts';
import type { MapCredits } from './public-tiles.ts';

type HeroChart = ComponentType<ComponentProps<typeof HeroChartType>>;

/** The opening of a page, over a live chart where the device can draw one. It is dark in both themes. */
export function ChartBackdrop({
  className,
  maker,
  children,
}: {
  className?: string;
  /** Named first among the credits. */
  maker?: string;
  children: ReactNode;
}) {
  const slot = useRef<HTMLDivElement>(null);
  const [reducedMotion] = useState(prefersReducedMotion);
  const HeroChart = useHeroChart(slot);
  const [status, setStatus] = useState<HeroMapStatus | null>(null);
  const [credits, setCredits] = useState<MapCredits>({});
  // A status of null counts as shown, since the chart has to be mounted before it can report
  // anything.
  const isShown = HeroChart !== null && status !== 'unavailable';
  return (
    <section className={classes('theme-standard chart-dusk', styles.backdrop, className)}>
      <div className={styles.layers} aria-hidden="true">
        <div ref={slot} className={styles.map}>
          {isShown && (
            <HeroChart
              onStatusChange={setStatus}
              onCredits={(told) => setCredits((known) => ({ ...known, ...told }))}
              reducedMotion={reducedMotion}
            />
          )}
        </div>
        <div className={styles.veil} />
      </div>
      <div className={styles.content}>{children}</div>
      <p className={styles.credits}>
        {maker && `${maker} · `}
        {status === 'charted' && credits.charts && `Charts: ${credits.charts} · `}
        {isShown && credits.basemap && `Basemap ${credits.basemap} · `}
        {NAV_DISCLAIMER_TEXT}
      </p>
    </section>
  );
}

/** The chart's code, once the page has time for it; null until then, and where no chart may run. */
function useHeroChart(slot: RefObject<HTMLElement | null>): HeroChart | null {
  // The component sits in an object because a state setter calls a bare function as an updater
  // instead of storing it.
  const [part, setPart] = useState<{ Chart: HeroChart } | null>(null);
  useEffect(() => {
    if (!slot.current) return;
    let isGone = false;
    const cancel = whenNearAndIdle(slot.current, async () => {
      await pageHasLoaded();
      // Asked after the wait, so the answer fits the moment of loading. The section may disappear
      // during either wait, hence the second look at isGone after the import.
      if (isGone || !heroAllowed()) return;
      try {
        const { default: Chart } = await import('./HeroChart.tsx');
        if (!isGone) setPart({ Chart });
      } catch {
        // The opening stands without it.
      }
    });
    return () => {
      isGone = true;
      cancel();
    };
  }, [slot]);
  return part?.Chart ?? null;
}
