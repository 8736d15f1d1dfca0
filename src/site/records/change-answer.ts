import type { ActionResult } from './action-result.ts';

/** What the views learn of a change to the user's own records: the id, or why it was refused. */
export type ChangeAnswer = { ok: true; id: string } | { ok: false; rejection: string };

/** The device failed; nothing is wrong with what was asked. */
export const NOT_SAVED = 'not-saved';

export async function changeAnswer(
  act: () => Promise<ActionResult<{ id: string }>>,
): Promise<ChangeAnswer> {
  try {
    const result = await act();
    return result.ok
      ? { ok: true, id: result.record.id }
      : { ok: false, rejection: result.rejection.kind };
  } catch {
    return { ok: false, rejection: NOT_SAVED };
  }
}
