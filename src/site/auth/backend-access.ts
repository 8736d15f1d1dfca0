import type { BackendClient } from '../backend/backend-client.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';

/** False in a build that knows no backend: nobody can sign in there. */
export const SIGN_IN_CONFIGURED =
  BUILD_SETTINGS.backendUrl !== '' && BUILD_SETTINGS.backendAnonKey !== '';

/** The backend's client is large, so it comes after the page that needs it is on the screen. */
export const loadBackend = async (): Promise<BackendClient | null> =>
  SIGN_IN_CONFIGURED ? (await import('../backend/backend.ts')).mirlClient : null;
