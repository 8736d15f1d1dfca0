import { mirlAnonKey, mirlClient, mirlFunctionsUrl } from '../backend/backend.ts';
import type { FunctionAccess } from '../backend/function-exchange.ts';
import { readAccessToken } from './session-reach.ts';

/** How this page calls the backend's functions; null in a build without a backend. */
export const pageFunctions: FunctionAccess | null =
  mirlClient && mirlFunctionsUrl && mirlAnonKey
    ? { functionsUrl: mirlFunctionsUrl, anonKey: mirlAnonKey, accessToken: readAccessToken }
    : null;
