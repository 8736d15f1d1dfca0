import { neededContext } from '../ui/needed-context.ts';
import type { ResolvedRoute } from './route-plans.ts';
import type { GpxFiles } from './use-gpx-files.ts';
import type { RouteBuilding } from './use-route-building.ts';
import type { Routes } from './use-routes.ts';

// Apart from each other, so that a change of one concern draws nothing of the others anew.

export interface SavedRoutes extends Routes {
  planned: readonly ResolvedRoute[];
}

export const [SavedRoutesProvider, useSavedRoutes] = neededContext<SavedRoutes>(
  'Only the chart screen has saved routes',
);

export const [RouteBuildingProvider, useBuiltRoute] = neededContext<RouteBuilding>(
  'Only the chart screen builds routes',
);

export const [GpxFilesProvider, useGpx] = neededContext<GpxFiles>(
  'Only the chart screen takes in files',
);
