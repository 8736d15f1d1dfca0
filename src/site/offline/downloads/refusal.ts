import { membersOf } from '../../../lib/unknown-values.ts';
import type { PackFailure } from '../../tiles/packs/pack-record.ts';
import { asServiceCode } from '../service/http-error.ts';

type Refusal = Extract<PackFailure, { kind: 'refused' }>;

/** The refusal that a failure tells of; null when nobody has refused anything. */
export function refusalOf(failure: unknown): Refusal | null {
  const { status, code } =
    failure instanceof Error ? (failure as { status?: unknown; code?: unknown }) : membersOf(null);
  if (typeof status !== 'number' || status < 400 || status > 499) return null;
  return { kind: 'refused', status, code: asServiceCode(code) };
}
