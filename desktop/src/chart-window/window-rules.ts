import type { PageSession, Shell, ShellWindow } from '../../shell/shell.ts';
import { corsFixup, hostPattern } from '../chart-store/r2-cors.ts';
import { ORIGIN } from '../pages/client-surfaces.ts';
import type { CspHosts } from '../pages/csp.ts';
import { permissionCheckAllowed } from '../pages/permissions.ts';
import { type SignalKServer, signalKSocketDecision } from '../pages/signalk-gate.ts';
import type { ProviderSignIn } from '../sign-in/sign-in.ts';

/**
 * Rules for the pages of all windows. `packStores`: origins of the stores that serve chart packs. The
 * Signal K server may change while pages live.
 */
export function applySessionRules(
  session: PageSession,
  packStores: readonly string[],
  signalKServer: () => SignalKServer | null,
): void {
  session.setPermissionRule((permission, requestingOrigin) =>
    permissionCheckAllowed(permission, requestingOrigin, ORIGIN),
  );
  session.dropReferrerTowardsOthers();
  const hosts = packStores.map(hostPattern);
  session.onAnswerHeaders(
    packStores.map((store) => `${store}/*`),
    (answer) => corsFixup(answer, ORIGIN, hosts),
  );
  session.setSocketRule((address) => signalKSocketDecision(address, signalKServer()) === 'allow');
}

/** The chart window stays on the application's own origin; other places open in the user's browser. */
export function applySecurity(
  window: ShellWindow,
  { application }: Pick<Shell, 'application'>,
  hosts: CspHosts,
  signIn: Pick<ProviderSignIn, 'live' | 'explainOAuthIsNotSupported'>,
): void {
  const openOutside = (address: string) => {
    // A backend on this machine has no certificate, and sign-in with a provider begins there.
    const backend = hosts.mirlSupabase && address.startsWith(`${hosts.mirlSupabase}/`);
    if (!address.startsWith('https://') && !backend) return false;
    application
      .openOutside(address)
      .catch((error) => console.error('[window] the browser did not open:', error));
    return true;
  };
  window.page.on('window-wanted', ({ address }) => openOutside(address));
  window.page.on('navigation-wanted', (wanted) => {
    if (wanted.address.startsWith(`${ORIGIN}/`)) return;
    wanted.prevent();
    if (openOutside(wanted.address) && isOAuthStart(wanted.address) && !signIn.live)
      signIn.explainOAuthIsNotSupported();
  });
}

/** Whether an address begins a sign-in with an outside provider. */
export const isOAuthStart = (address: string): boolean => /\/auth\/v1\/authorize\b/.test(address);
