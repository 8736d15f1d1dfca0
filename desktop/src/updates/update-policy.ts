import { isRecord, parseJson } from '../../../src/lib/unknown-values.ts';
import { isNewer } from '../../../src/lib/version-order.ts';

/** What decides whether this copy may look for updates. */
export interface UpdateEnvironment {
  /** Whether the application runs from an installed package, not from a source tree. */
  packaged: boolean;
  /** Null when that can't be told. */
  signed: boolean | null;
  signedWhy: string | null;
  feedUrl: string | null;
  releaseDomain: string;
  /** The user's own choice. */
  userEnabled: boolean;
}

export interface FoundUpdate {
  version: string;
  bytes: number | null;
}

export type UpdateDecision =
  { kind: 'none'; why: string } | { kind: 'check' } | ({ kind: 'offer' } & FoundUpdate);

/** The least time between two checks that nobody asked for. */
export const RECHECK_INTERVAL_MS = 6 * 3_600_000;

/** The file in the profile folder that keeps the user's choice; it is only read here. */
export const PREF_FILE = 'update-preference.json';

/** What is wrong with an address that an update would come from. */
export function feedProblems(address: string | null, releaseDomain: string): string[] {
  if (address === null || address.trim() === '') return ['no update feed is configured'];
  if (!URL.canParse(address)) return [`update feed is not a URL: ${address}`];
  const { protocol, hostname } = new URL(address);
  const isOurs = hostname === releaseDomain || hostname.endsWith(`.${releaseDomain}`);
  return [
    ...(protocol === 'https:' ? [] : [`update feed must be https, got ${protocol.slice(0, -1)}`]),
    ...(isOurs ? [] : [`update feed host is not a ${releaseDomain} host: ${hostname}`]),
  ];
}

export function decideUpdateAction(environment: UpdateEnvironment): UpdateDecision {
  const { packaged, signed, signedWhy, feedUrl, releaseDomain, userEnabled } = environment;
  const none = (why: string) => ({ kind: 'none', why }) as const;
  if (!packaged) return none('running from source; a dev build is not updatable');
  if (signed !== true) {
    const usual =
      signed === null
        ? 'code signature could not be verified; an unknown signature is treated as absent'
        : 'this build is not signed, so it cannot verify its successor';
    return none(signedWhy ?? usual);
  }
  const problems = feedProblems(feedUrl, releaseDomain);
  if (problems.length > 0) return none(problems.join('; '));
  return userEnabled ? { kind: 'check' } : none('the user has not turned update checks on');
}

/** `downloaded`: the version that already waits for the end of this launch. */
export function decideOnFound(
  environment: UpdateEnvironment,
  found: FoundUpdate | null,
  downloaded: string | null,
): UpdateDecision {
  if (!found) return { kind: 'none', why: 'no newer version' };
  const gate = decideUpdateAction(environment);
  if (gate.kind === 'none') return gate;
  return found.version === downloaded
    ? { kind: 'none', why: `${downloaded} is already downloaded and installs at quit` }
    : { kind: 'offer', ...found };
}

export const megabytes = (bytes: number): string => `${Math.round(bytes / 1_000_000)} MB`;

export const offerText = ({ version, bytes }: FoundUpdate): string =>
  `DUDAriva ${version} is available${bytes === null ? '' : ` — ${megabytes(bytes)}`}.`;

/** Said before a download that could never be installed. `page`: where the site has the new version. */
export const closedFolderText = (folder: string, page: string | null): string =>
  [
    `DUDAriva can't replace itself here: this account may not change ${folder}.`,
    page === null
      ? 'Ask whoever installed it for the new version.'
      : `Get the new version from ${page.replace(/^https?:\/\//, '')}.`,
  ].join(' ');

/** Who has put an offer away is left alone for the rest of the launch. */
export const shouldRecheck = (
  last: number | null,
  now: number,
  dismissed: boolean,
  intervalMs = RECHECK_INTERVAL_MS,
): boolean => !dismissed && (last === null || now - last >= intervalMs);

/** Checks are on unless the preference file turns them off. */
export function checksEnabled(preference: string | null): boolean {
  const read = parseJson(preference);
  return !isRecord(read) || read.checks !== false;
}

/** What a version may consist of: it becomes part of a file's name. */
export const isVersion = (text: string): boolean => /^[a-z\d.+-]+$/i.test(text);

/**
 * Why a file with a good signature may not take the running version's place, or null. What it says of
 * itself is signed; what the feed says of it isn't.
 */
export function versionProblem(
  own: string | null,
  { offered, running }: { offered: string; running: string },
): string | null {
  if (own === null) return 'it does not say which version it is';
  if (own !== offered) return `it is version ${own}`;
  return isNewer(own, running) ? null : `it is not newer than ${running}`;
}
