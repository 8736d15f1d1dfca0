import { pageFunctions } from '../../auth/page-functions.ts';
import type { FunctionAccess } from '../../backend/function-exchange.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { webKv } from '../../storage/browser-database.ts';
import { readDeviceId } from '../../storage/device-id.ts';

/** How the page reaches the offline service, and who asks it. */
export interface OfflineEndpoints extends FunctionAccess {
  /** Without a slash at its end. */
  offlineBaseUrl: string;
  deviceId(): Promise<string>;
}

/** Null in a build without a backend or without an offline service. */
export function buildOfflineEndpoints(
  functions: FunctionAccess | null,
  offlineBaseUrl: string,
): OfflineEndpoints | null {
  if (!functions || !offlineBaseUrl) return null;
  return { ...functions, offlineBaseUrl, deviceId: () => readDeviceId(webKv) };
}

export const pageOfflineEndpoints = buildOfflineEndpoints(
  pageFunctions,
  BUILD_SETTINGS.offlineBaseUrl,
);
