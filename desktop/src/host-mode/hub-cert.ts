import type { KeyObject } from 'node:crypto';
import { spkiDer } from '../../../src/node/certificate.ts';
import { b64url, sha256 } from './hub-encoding.ts';

/** What phones know this computer by: they trust its key alone, no authority, name or date counts. */
export const spkiPin = (key: KeyObject): string => b64url(sha256(spkiDer(key)));
