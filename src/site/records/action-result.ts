/** What a change to the user's own records answers. A refusal has written nothing. */
export type ActionResult<Kept, Rejection extends { kind: string } = { kind: string }> =
  { ok: true; record: Kept } | { ok: false; rejection: Rejection };

export const refused = <Rejection extends { kind: string }>(rejection: Rejection) => ({
  ok: false as const,
  rejection,
});
