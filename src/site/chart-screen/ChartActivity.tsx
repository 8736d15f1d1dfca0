/*
 * Turns the state of the canvas, the features and the tiles into one summary of progress, and
 * shows it as a bar or as the boot screen. Both components go through `useChartActivity`, so they
 * judge the same facts by the same rules. Each one subscribes for itself, which keeps frequent
 * tile changes from drawing their parent again.
 */
import { useSyncExternalStore } from 'react';
import { useChartPicture } from '../chart-frame/chart-screen.ts';
import type { TileStore } from '../chart-frame/chart-state.ts';
import { useFeatureActivity, useMenuFacts } from '../chart-frame/feature-reports.ts';
import { ActivityBar } from '../map/loading/ActivityBar.tsx';
import { BootScreen } from '../map/loading/BootScreen.tsx';
import { activityMilestones, summariseActivity } from '../map/loading/milestones.ts';

interface ActivityProps {
  tiles: TileStore;
  hasMintFailed: boolean;
}

/** How far the chart's work is: apart from the frame, since it changes with every tile. */
export const ChartProgress = (props: ActivityProps) => (
  <ActivityBar summary={useChartActivity(props).summary} />
);

/** Stands in front of the chart until it can be read. */
export function ChartBoot({ hasProvider, ...props }: ActivityProps & { hasProvider: boolean }) {
  const { canvas } = useChartPicture();
  const { recorder } = useMenuFacts();
  const { summary, tiles } = useChartActivity(props);
  return (
    <BootScreen
      summary={summary}
      milestones={{ provider: hasProvider, step: canvas?.bootStep ?? null, tiles }}
      recorder={recorder?.phase ?? null}
    />
  );
}

/**
 * Before the canvas exists it counts as neither mounted nor ready, with no symbols pending and no
 * errors. A failed mint is passed on as a failure of the chart even then.
 */
function useChartActivity({ tiles: store, hasMintFailed }: ActivityProps) {
  const { canvas } = useChartPicture();
  const features = useFeatureActivity();
  const tiles = useSyncExternalStore(store.subscribe, store.get);
  const summary = summariseActivity(
    activityMilestones({
      chart: {
        mounted: canvas !== null,
        ready: canvas?.ready ?? false,
        failed: hasMintFailed,
        symbolsPending: canvas?.symbolFamilyPending ?? false,
        symbolsError: canvas?.symbolFamilyError ?? null,
        symbolsRetheme: canvas?.symbolRetheme ?? null,
        symbolsRethemeError: canvas?.symbolRethemeError ?? null,
        tiles,
      },
      ...features,
    }),
  );
  // The tiles are returned as well, so that the boot screen's milestones come from the same
  // snapshot as its summary.
  return { summary, tiles };
}
