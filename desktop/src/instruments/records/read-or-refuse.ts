import * as v from 'valibot';
import { membersOf } from '../../../../src/lib/unknown-values.ts';

/** `reason` is the code by which a page finds its words. */
export type Refused = { ok: false; reason: string };

/**
 * What a record from a page or a file holds, or why it is refused: the message of the first check that
 * fails.
 */
export function readOrRefuse<Read extends v.GenericSchema<unknown, unknown>>(
  schema: Read,
  value: unknown,
): { ok: true; read: v.InferOutput<Read> } | Refused {
  const result = v.safeParse(schema, membersOf(value), { abortPipeEarly: true });
  return result.success
    ? { ok: true, read: result.output }
    : { ok: false, reason: result.issues[0].message };
}

/** Text without the blanks around it; anything else counts as none. */
export const trimmedText = v.optional(
  v.pipe(
    v.unknown(),
    v.transform((value) => (typeof value === 'string' ? value.trim() : '')),
  ),
  '',
);

/** Settings forms send numbers as text. */
export const numberOrText = v.optional(
  v.pipe(
    v.unknown(),
    v.transform((value) =>
      typeof value === 'string' || typeof value === 'number' ? Number(value) : Number.NaN,
    ),
  ),
  Number.NaN,
);
