/*
 * Lists the desktop builds on offer, one entry for each platform, and picks among them. The links
 * come from the site's addresses, and a build with an empty link keeps its row in the table. The
 * names of the systems, the entry for one platform and the entries for the others are all read
 * from that one table. The guess from a user agent stands apart: it gives a platform that the
 * lookups accept, once null is ruled out.
 */
import { DESKTOP_DOWNLOAD_URLS } from '../../addresses/site-links.ts';

export type DesktopPlatform = 'mac' | 'windows' | 'linux';

export interface DesktopBuild {
  label: string;
  /** Empty while the build has no link. */
  href: string;
}

export interface DesktopDownload {
  platform: DesktopPlatform;
  name: string;
  /** The usual one first. */
  builds: readonly DesktopBuild[];
  available: boolean;
  note: string;
}

const { macArm64, macX64, windows, linux, linuxArm64 } = DESKTOP_DOWNLOAD_URLS;
/**
 * One Mac build, the Windows build and one Linux build are enough. It decides only whether the
 * Linux note ends by comparing "the three", which makes no sense while a system is missing.
 */
const HAS_ALL = Boolean((macArm64 || macX64) && windows && (linux || linuxArm64));

export const DESKTOP_DOWNLOADS: readonly DesktopDownload[] = [
  {
    platform: 'mac',
    name: 'macOS',
    builds: [
      { label: 'Apple silicon', href: macArm64 },
      { label: 'Intel', href: macX64 },
    ],
    available: true,
    note: 'Signed and notarised. It updates itself.',
  },
  {
    platform: 'windows',
    name: 'Windows',
    builds: [{ label: 'Windows 10 and 11, 64-bit', href: windows }],
    available: true,
    note: 'Not code-signed yet, so Windows will warn you before it runs. It cannot update itself until it is signed.',
  },
  {
    platform: 'linux',
    name: 'Linux',
    builds: [
      { label: 'Intel or AMD', href: linux },
      { label: 'ARM (Raspberry Pi)', href: linuxArm64 },
    ],
    available: true,
    note: `An AppImage, for machines with Chromium, Chrome or Edge: make it executable, then run it. It is signed, so a copy can check the next release before it installs it. A copy whose Help menu says "Updates unavailable" is older and never updates itself: replace it by hand once, and delete the old file.${HAS_ALL ? ' Linux is the least tested of the three.' : ''}`,
  },
];

/** The names of the systems that this site has an application for. */
export const DESKTOP_SYSTEMS: readonly string[] = DESKTOP_DOWNLOADS.filter(({ builds }) =>
  builds.some(({ href }) => href !== ''),
).map(({ name }) => name);

/**
 * Throws instead of returning undefined, so callers need no check of their own.
 */
export function downloadFor(platform: DesktopPlatform): DesktopDownload {
  const download = DESKTOP_DOWNLOADS.find((entry) => entry.platform === platform);
  if (!download) throw new Error(`no download entry for ${platform}`);
  return download;
}

export const otherDownloads = (platform: DesktopPlatform): DesktopDownload[] =>
  DESKTOP_DOWNLOADS.filter((entry) => entry.platform !== platform);

/** Null on phones and tablets, and where the browser doesn't tell. */
export function guessDesktopPlatform(userAgent: string | undefined): DesktopPlatform | null {
  // A missing agent becomes an empty string, which matches none of the patterns and ends as null.
  const agent = userAgent?.toLowerCase() ?? '';
  // Phones name the system that theirs grew out of, too.
  if (/android|iphone|ipod|ipad/.test(agent)) return null;
  if (/windows|win32|win64/.test(agent)) return 'windows';
  if (/mac os x|macintosh/.test(agent)) return 'mac';
  // "X11; CrOS x86_64" doesn't say Linux, but counts as it through x11.
  return /linux|x11/.test(agent) ? 'linux' : null;
}
