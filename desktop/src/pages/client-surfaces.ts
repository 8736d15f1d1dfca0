import { isRecord } from '../../../src/lib/unknown-values.ts';

/** The origin of every page of the application. */
export const SCHEME = 'app';
export const HOST = 'dudariva';
export const ORIGIN = `${SCHEME}://${HOST}`;

/** The chart client, and the gate in front of it. */
export const CLIENT_PATH = '/app/chart';
export const SIGNIN_PATH = '/signin';

/** The path of a page address, for log lines. */
export function pageOf(address: string): string {
  return URL.canParse(address) ? new URL(address).pathname : '?';
}

/** Names the variable by which a run must reach the chart, and not its sign-in gate only. */
export const EXPECT_CHART_ENV = 'ZAVO_SMOKE_EXPECT_CHART';

/** What the client shows to somebody who looks at it. */
export interface SurfaceProbe {
  title: string;
  mounted: boolean;
  disclaimerProse: boolean;
  disclaimerChart: boolean;
  /** The hydrographic office whose chart it is. */
  credit: string;
  path: string;
  authDisabled: boolean;
}

/** Gives a `SurfaceProbe` when it runs in the page. */
export const SURFACE_PROBE = `(() => {
  const text = document.body?.innerText ?? '';
  return {
    title: document.title,
    mounted: (document.getElementById('root')?.childElementCount ?? 0) > 0,
    disclaimerProse: text.includes('SOLAS-compliant'),
    disclaimerChart: text.includes('SITUATIONAL AWARENESS ONLY') && text.includes('NOT FOR NAVIGATION'),
    credit: document.querySelector('[data-testid="chart.attribution"]')?.textContent.trim() ?? '',
    path: location.pathname,
    authDisabled: text.includes('not available on this deployment'),
  };
})()`;

export const isSurfaceProbe = (value: unknown): value is SurfaceProbe =>
  isRecord(value) && typeof value.path === 'string';

export type Surface = 'chart' | 'signin' | 'unknown';

export const surfaceOf = (path: string): Surface =>
  path === CLIENT_PATH ? 'chart' : path === SIGNIN_PATH ? 'signin' : 'unknown';

export const wantsChart = (setting: string | undefined): boolean =>
  !['', '0', 'false'].includes((setting ?? '').trim().toLowerCase());

const chartIsJudgeable = ({ disclaimerChart, credit }: SurfaceProbe): boolean =>
  disclaimerChart && credit !== '';

/** Whether the page has come as far as it will, or must. */
export function isReadyToJudge(probe: SurfaceProbe, expectChart: boolean): boolean {
  if (!probe.mounted) return false;
  const onChart = surfaceOf(probe.path) === 'chart';
  if (expectChart || onChart) return onChart && chartIsJudgeable(probe);
  return probe.disclaimerProse;
}

/** What is wrong with the client's surface, each as a sentence. */
export function judgeSurface(probe: SurfaceProbe, expectChart: boolean): string[] {
  const { path, disclaimerChart, disclaimerProse, credit } = probe;
  const surface = surfaceOf(path);
  const onChart = surface === 'chart';
  const faults: [found: boolean, sentence: string][] = [
    [!probe.mounted, '#root has no children — the app did not mount'],
    [
      onChart && !disclaimerChart,
      'the chart is not showing SITUATIONAL AWARENESS ONLY / NOT FOR NAVIGATION',
    ],
    [
      onChart && credit === '',
      'the chart is carrying no HO credit — [data-testid="chart.attribution"] is absent or empty, which is invariant 3 unmet',
    ],
    [!onChart && !disclaimerProse, 'the non-SOLAS disclaimer is not on the page'],
    [
      probe.authDisabled,
      'SIGN-IN IS DISABLED IN THIS BUILD — the client was built without the address and the public key of its backend, so nobody can log in. Build it with MIRL_SUPABASE_URL and MIRL_SUPABASE_ANON_KEY.',
    ],
    [
      surface === 'unknown',
      `opened ${path}, which is neither the client (${CLIENT_PATH}) nor its sign-in gate (${SIGNIN_PATH})`,
    ],
    [
      expectChart && !onChart,
      `${EXPECT_CHART_ENV} is set and this run never reached the chart — it settled on ${path}. The chart's own assertions did not run, so this run says nothing about the surface a release is judged on. Build dist-mirl WITH the mirl environment and launch with a signed-in session.`,
    ],
  ];
  return faults.filter(([found]) => found).map(([, sentence]) => sentence);
}
