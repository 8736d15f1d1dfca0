import {
  BROWSER_LIMITS,
  CAPABILITY_GROUPS,
  type Capability,
  PLATFORM_ONLY_CAPABILITIES,
} from '../common/capabilities.ts';
import { SURFACES, type Surface } from '../common/site-map.ts';

/** What a surface can do and what it can't, out of the one catalogue. */

type SurfaceColumn = 'app' | 'web' | 'desktop';

export interface SurfaceDetail extends Surface {
  runsHeading: string;
  runs: { title: string; names: string[] }[];
  runsCount: number;
  limitsHeading: string;
  limitsNote?: string;
  limits: { name: string; blurb: string }[];
}

const SURFACE_COLUMNS: Readonly<Record<string, SurfaceColumn>> = {
  '/mirl/iphone': 'app',
  '/mirl/ipad': 'app',
  '/mirl/web': 'web',
  '/mirl/desktop': 'desktop',
};

const COLUMN_HEADINGS: Readonly<
  Record<SurfaceColumn, Pick<SurfaceDetail, 'runsHeading' | 'limitsHeading' | 'limitsNote'>>
> = {
  app: { runsHeading: 'What runs here', limitsHeading: 'Only on the app' },
  web: { runsHeading: 'What runs in the browser', limitsHeading: 'What a browser cannot do' },
  desktop: {
    runsHeading: 'What runs on the desktop',
    limitsHeading: 'What the desktop cannot do',
    limitsNote:
      "The desktop client runs the browser build in a desktop shell, so a browser's hardware limits are its limits too.",
  },
};

/** Listed, not derived: what a browser learns needn't work on the desktop on the same day. */
export const DESKTOP_CAPABILITY_IDS: ReadonlySet<string> = new Set([
  'account.profile',
  'boat.garage',
  'chart.complexity',
  'chart.fogSignalGate',
  'chart.nightMode',
  'chart.offlineRegions',
  'chart.pointInspect',
  'chart.provenance',
  'chart.safetyDepthWash',
  'chart.symbolFamily',
  'chart.theme',
  'chart.view',
  'crew.roster',
  'gpx.transfer',
  'logbook.passages',
  'maintenance.log',
  'mob.mark',
  'position.fixQuality',
  'route.follow',
  'search.destination',
  'sync.crew',
  'sync.routes',
  'sync.waypoints',
  'tide.airGap',
  'tide.predictions',
  'waypoint.marks',
  'weather.forecast',
  'weather.observations',
  'weather.warnings',
]);

const DESKTOP_LIMIT_IDS: ReadonlySet<string> = new Set([
  'alert.pressureFall',
  'anchor.alarm',
  'platform.homeScreenWidget',
  'platform.liveActivities',
  'sensor.barometer',
]);

export function surfaceDetailFor(path: string): SurfaceDetail | null {
  const surface = SURFACES.find((each) => each.path === path);
  const column = SURFACE_COLUMNS[path];
  if (!surface || !column) return null;
  const runs = CAPABILITY_GROUPS.map(({ title, items }) => ({
    title,
    names: items.filter((item) => runsOn(item, column)).map(({ name }) => name),
  })).filter(({ names }) => names.length > 0);
  return {
    ...surface,
    ...COLUMN_HEADINGS[column],
    runs,
    runsCount: runs.flatMap(({ names }) => names).length,
    limits: limitsFor(column).map(({ name, blurb }) => ({ name, blurb })),
  };
}

function runsOn({ id, where }: Capability, column: SurfaceColumn): boolean {
  if (column === 'app') return true;
  return column === 'web' ? where === 'both' : DESKTOP_CAPABILITY_IDS.has(id);
}

function limitsFor(column: SurfaceColumn): readonly { name: string; blurb: string }[] {
  if (column === 'web') return BROWSER_LIMITS;
  if (column === 'desktop') {
    return BROWSER_LIMITS.filter(({ covers }) => covers.every((id) => DESKTOP_LIMIT_IDS.has(id)));
  }
  return [...CAPABILITY_GROUPS.flatMap(({ items }) => items), ...PLATFORM_ONLY_CAPABILITIES].filter(
    ({ where }) => where === 'app-only',
  );
}
