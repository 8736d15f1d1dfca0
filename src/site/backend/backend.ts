import { BUILD_SETTINGS } from '../build-settings.ts';
import { configureBackend } from './backend-client.ts';
import { authSessionStorage } from './session-storage.ts';

/**
 * The hosted backend as this build knows it. Code that calls the backend asks for `mirlClient` or
 * `mirlAnonKey`: with a refused key both are null although the addresses are set.
 */
export const { mirlAuthConfigured, mirlRestUrl, mirlFunctionsUrl, mirlClient, mirlAnonKey } =
  configureBackend(BUILD_SETTINGS.backendUrl, BUILD_SETTINGS.backendAnonKey, authSessionStorage);
