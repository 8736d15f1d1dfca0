import * as v from 'valibot';
import { count, readerOf, record, textUpTo } from '../lib/schema.ts';

/** What a page gets of the offline service for a download that the desktop's core process makes. */

const LONGEST_NOTE = 400;

const overnightGrant = record({
  buildId: v.string(),
  path: v.string(),
  bytes: v.custom<number>(Number.isSafeInteger),
  sha256: v.nullable(v.string()),
  resumeFrom: count,
});

/** What the service gives for one download. */
export type OvernightGrant = v.InferOutput<typeof overnightGrant>;

const grantAnswer = v.union([
  record({ kind: v.literal('granted'), url: v.string(), grant: overnightGrant }),
  record({ kind: v.literal('refused'), note: textUpTo(LONGEST_NOTE) }),
  record({ kind: v.literal('unreachable') }),
  /** Nobody is there who could ask. */
  record({ kind: v.literal('no-app') }),
]);
export type OvernightGrantAnswer = v.InferOutput<typeof grantAnswer>;

export const NO_APP = { kind: 'no-app' } as const;

const readAnswer = readerOf(grantAnswer);
export const readGrantAnswer = (value: unknown): OvernightGrantAnswer =>
  readAnswer(value) ?? NO_APP;
