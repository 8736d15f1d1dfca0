import { readAccessToken } from '../auth/session-reach.ts';
import { mirlAnonKey, mirlClient, mirlFunctionsUrl } from './backend.ts';
import type { FunctionAccess } from './function-exchange.ts';

/** How this page calls the backend's functions; null in a build without a backend. */
export const pageFunctions: FunctionAccess | null =
  mirlClient && mirlFunctionsUrl && mirlAnonKey
    ? { functionsUrl: mirlFunctionsUrl, anonKey: mirlAnonKey, accessToken: readAccessToken }
    : null;
