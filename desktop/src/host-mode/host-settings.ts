import { listOf, membersOf, parseJson } from '../../../src/lib/unknown-values.ts';
import { BUILD_SETTINGS } from '../../../src/site/build-settings.ts';
import { type BuildSettings, siteOrigins } from '../pages/csp.ts';
import type { PassKeys } from './pairing/device-pass.ts';
import { isP256PublicJwk } from './pairing/hub-jws.ts';

export interface HostSettings {
  /** A build can leave Host Mode out. */
  isReleased: boolean;
  /** The site that phones are led to. */
  joinOrigin: string;
  /** With which the account service signs what it says of phones. */
  passKeys: PassKeys;
}

export const hostSettings = (settings: BuildSettings): HostSettings => ({
  isReleased: settings.HOST_MODE_RELEASED !== 'false',
  joinOrigin: siteOrigins(settings)[0] ?? BUILD_SETTINGS.siteOrigin,
  passKeys: {
    keys: listOf(membersOf(parseJson(settings.ZAVO_PASS_KEYS ?? null)).keys).filter(
      isP256PublicJwk,
    ),
  },
});
