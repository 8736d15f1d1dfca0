import { accessSync, constants, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { WELCOME_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Application } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';
import { platformName } from '../channels/platform-name.ts';
import { CLIENT_PATH, ORIGIN } from './client-surfaces.ts';
import { locationSettingsUrl } from './location-settings.ts';

export const WELCOME_PATH = '/_desktop/welcome.html';
/** The file that tells, in the profile folder, that the first-run page has been seen. */
export const WELCOME_MARKER = 'welcome-seen';

/** Whether the first-run page has been left for the chart once on this profile. */
export function hasSeenWelcome(profile: string): boolean {
  try {
    accessSync(join(profile, WELCOME_MARKER), constants.R_OK);
    return true;
  } catch {
    return false;
  }
}

export const welcomeHandlers = (
  application: Pick<Application, 'folder' | 'openOutside'>,
  /** What the user is asked between the first-run page and the chart. */
  askFirst: () => Promise<unknown>,
  system: string = process.platform,
): HandlersOf<typeof WELCOME_CHANNELS> => ({
  [WELCOME_CHANNELS.complete]: async ({ page }) => {
    try {
      const marker = join(application.folder('profile'), WELCOME_MARKER);
      writeFileSync(marker, `${new Date().toISOString()}\n`);
    } catch (failure) {
      // The chart matters more; the next launch asks again.
      console.error('[launch] the first run could not be noted down:', failure);
    }
    await askFirst();
    await page.load(ORIGIN + CLIENT_PATH);
    return ok(null);
  },
  [WELCOME_CHANNELS.openLocationSettings]: async () => {
    const address = locationSettingsUrl(platformName(system));
    if (address === null)
      return err(
        'NoLocationSettings',
        'This desktop has no location settings pane the app can open.',
      );
    await application.openOutside(address);
    return ok(null);
  },
});
