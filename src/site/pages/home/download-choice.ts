import { DESKTOP_DOWNLOAD_URLS } from '../../addresses/site-links.ts';
import {
  DESKTOP_DOWNLOADS,
  type DesktopBuild,
  type DesktopPlatform,
  downloadFor,
  guessDesktopPlatform,
} from '../common/desktop-downloads.ts';

export const visitorsAgent = (): string =>
  typeof navigator === 'undefined' ? '' : navigator.userAgent;

export const linkedBuilds = (platform: DesktopPlatform): DesktopBuild[] =>
  downloadFor(platform).builds.filter(({ href }) => href !== '');

/** The build for Raspberry Pi alone is no offer to everybody. */
export const HAS_DESKTOP_DOWNLOAD =
  linkedBuilds('mac').length > 0 ||
  DESKTOP_DOWNLOAD_URLS.windows !== '' ||
  DESKTOP_DOWNLOAD_URLS.linux !== '';

/** Every Mac says Intel, the new ones too; only a machine that is none may mean it. */
const isIntel = (agent: string): boolean =>
  /\b(x86_64|Win64|x64)\b/.test(agent) && !agent.includes('Mac OS X');

export interface DownloadChoice {
  platform: DesktopPlatform;
  /** The one on the button comes first. */
  builds: DesktopBuild[];
}

/** What the visitor's machine runs; a Mac's for everybody else, as long as there is one. */
export function chooseDownload(agent: string): DownloadChoice {
  const guess = guessDesktopPlatform(agent);
  const fits = guess && guess !== 'mac' && downloadFor(guess).builds[0]?.href;
  const offered = DESKTOP_DOWNLOADS.find(({ builds }) => builds.some(({ href }) => href !== ''));
  const platform = fits ? guess : (offered?.platform ?? 'mac');
  const builds = linkedBuilds(platform);
  return { platform, builds: platform === 'mac' && isIntel(agent) ? builds.reverse() : builds };
}
