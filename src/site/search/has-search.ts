import { pageFunctions } from '../auth/page-functions.ts';

/** Places are searched by a function of the backend. */
export const HAS_SEARCH = pageFunctions !== null;
