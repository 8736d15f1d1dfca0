import { BUILD_SETTINGS } from '../build-settings.ts';

/** What is known of the versions that are out. */
export interface SurfaceVersions {
  ios: { kind: 'listed'; version: string } | { kind: 'unlisted' } | { kind: 'unknown' };
  web:
    | { kind: 'released'; version: string }
    | { kind: 'built'; sha: string; builtAt: string }
    | { kind: 'unknown' };
  desktop: { kind: 'released'; version: string } | { kind: 'unknown' };
}

type Fetch = (url: string, init: RequestInit) => Promise<Response>;

const UNKNOWN = { kind: 'unknown' } as const;

/** Asks the App Store and the site's own build stamp; each may fail by itself. */
export async function fetchSurfaceVersions(
  signal: AbortSignal,
  request: Fetch = (url, init) => fetch(url, init),
): Promise<SurfaceVersions> {
  const readJson = async (url: string): Promise<unknown> => {
    const answer = await request(url, { signal, headers: { accept: 'application/json' } });
    if (!answer.ok) throw new Error(`${url} answered ${answer.status}`);
    return answer.json();
  };
  const lookup = BUILD_SETTINGS.appStoreLookup;
  const [store, stamp] = await Promise.allSettled([
    lookup ? readJson(lookup) : Promise.reject(new Error('no store lookup in this build')),
    readJson('/build.json'),
  ]);
  return {
    ios: store.status === 'fulfilled' ? listedVersion(store.value) : UNKNOWN,
    ...(stamp.status === 'fulfilled'
      ? stampedVersions(stamp.value)
      : { web: UNKNOWN, desktop: UNKNOWN }),
  };
}

/** The line under a surface in the menu, or null when nothing is known of it. */
export function surfaceVersionLabel(path: string, versions: SurfaceVersions | null): string | null {
  if (!versions) return null;
  const { ios, web, desktop } = versions;
  switch (path) {
    case '/mirl/iphone':
    case '/mirl/ipad':
      return ios.kind === 'listed' ? ios.version : null;
    case '/mirl/web':
      if (web.kind === 'released') return web.version;
      return web.kind === 'built' ? `build ${web.sha}` : null;
    case '/mirl/desktop':
      return desktop.kind === 'released' ? desktop.version : null;
    default:
      return null;
  }
}

function listedVersion(answer: unknown): SurfaceVersions['ios'] {
  const results = field(answer, 'results');
  if (!Array.isArray(results)) return UNKNOWN;
  if (results.length === 0) return { kind: 'unlisted' };
  const version = filledText(field(results[0], 'version'));
  return version ? { kind: 'listed', version } : UNKNOWN;
}

function stampedVersions(stamp: unknown): Pick<SurfaceVersions, 'web' | 'desktop'> {
  const versions = field(stamp, 'versions');
  const web = filledText(field(versions, 'web'));
  const desktop = filledText(field(versions, 'desktop'));
  return {
    web: web ? { kind: 'released', version: web } : builtVersion(stamp),
    desktop: desktop ? { kind: 'released', version: desktop } : UNKNOWN,
  };
}

function builtVersion(stamp: unknown): SurfaceVersions['web'] {
  const sha = field(stamp, 'sha');
  const builtAt = field(stamp, 'builtAt');
  if (typeof sha !== 'string' || sha.length < 7) return UNKNOWN;
  return {
    kind: 'built',
    sha: sha.slice(0, 7),
    builtAt: typeof builtAt === 'string' ? builtAt : '',
  };
}

const field = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined;

const filledText = (value: unknown): string | null =>
  typeof value === 'string' && value.trim() ? value.trim() : null;
