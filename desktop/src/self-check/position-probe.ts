/*
 * Asks the chart page for the machine's position and answers an exit code: 0 when a usable fix
 * came, 1 for any failure on the way. The coordinates stay in the page, which hands over only the
 * accuracy and whether both numbers are finite.
 */
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { isFiniteNumber, isRecord } from '../../../src/lib/unknown-values.ts';
import type { ShellPage } from '../../shell/shell.ts';
import { CLIENT_PATH, ORIGIN } from '../pages/client-surfaces.ts';
import { detail } from './findings.ts';

const FIX_MS = 30_000;

/**
 * Resolves for a refusal too, with code and message in place of an accuracy, so the reason reaches
 * the log. A maximumAge of 0 rules out a cached position.
 */
const ASK_FOR_FIX = `new Promise((done) => {
  const { geolocation } = navigator;
  if (!geolocation) return done({ message: 'this page has no navigator.geolocation' });
  geolocation.getCurrentPosition(
    ({ coords }) => done({ accuracy: coords.accuracy,
      finite: Number.isFinite(coords.latitude) && Number.isFinite(coords.longitude) }),
    ({ code, message }) => done({ code, message }),
    { enableHighAccuracy: true, timeout: ${FIX_MS}, maximumAge: 0 });
})`;

/** Whether the chart page gets the machine's position. Says nothing of where that is. */
export async function runPositionProbe(page: ShellPage): Promise<number> {
  try {
    await page.load(ORIGIN + CLIENT_PATH);
    const fix = await page.run(ASK_FOR_FIX);
    if (!isRecord(fix) || !isFiniteNumber(fix.accuracy)) {
      // An answer that is no record at all still gives a readable message, "code=-".
      const { code = '-', message = '' } = isRecord(fix) ? fix : {};
      throw new Error(`code=${code} ${message}`);
    }
    if (fix.finite !== true)
      throw new Error('a fix arrived with a non-finite latitude or longitude');
    const radius = `${Math.round(fix.accuracy)} m`;
    console.log(
      detail('accuracy radius', `${radius}  (the API reports no source; judge the radius)`),
    );
    console.log('POSITION OK');
    return 0;
  } catch (failure) {
    console.error(`POSITION FAILED: ${failureMessage(failure)}`);
    return 1;
  }
}
