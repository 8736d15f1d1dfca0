import { askerOf, needMethod } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

/** Deletes the account of whoever asks with everything held for it, or nothing at all. */
export const handle: ServerFunction = async (call, { accounts, database }) => {
  needMethod(call, 'POST');
  const { id } = await askerOf(call, accounts);
  const photographs = await database.own(async (sql) => {
    // The link of an invitation that this account has used must not work for whoever still holds it.
    await sql.query(
      'update public.crew_invite set revoked_at = coalesce(revoked_at, now()) where claimed_by = $1',
      [id],
    );
    const removed = await sql.query(
      `delete from storage.objects
       where bucket_id = 'maintenance-photos' and (storage.foldername(name))[1] = $1`,
      [id],
    );
    await sql.query('delete from auth.users where id = $1', [id]);
    return removed.affectedRows ?? 0;
  });
  return { status: 200, body: { deleted: true, photos_removed: photographs } };
};
