import { membersOf } from '../../../../src/lib/unknown-values.ts';

/** The system's own word for what failed ("ENOENT"), or an empty text. */
export function codeOf(error: unknown): string {
  const { code } = membersOf(error);
  return typeof code === 'string' ? code : '';
}
