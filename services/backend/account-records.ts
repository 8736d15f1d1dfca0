/*
 * Reads and writes the rows behind an account: the user itself and the identities by which it can
 * be reached. A sign-up by email and a sign-in with a provider both end in createAccount when the
 * address is new, but the provider's path goes on to confirm the address, record the identity and
 * merge the personal data. Every function here that queries works on the Sql it is given, and none
 * opens a database of its own.
 */
import { randomUUID } from 'node:crypto';
import { type Account, one } from './accounts.ts';
import type { Sql } from './database.ts';

export async function accountByEmail(sql: Sql, email: string): Promise<Account | undefined> {
  // The text is compared exactly, so an address has to arrive in the lower case that emailOf gives
  // it.
  const { rows } = await sql.query<Account>('select * from auth.users where email = $1', [email]);
  return rows[0];
}

export async function createAccount(
  sql: Sql,
  made: { email: string; hash: string | null; words: object; provider: string },
): Promise<Account> {
  // Without a hash there is no letter to wait for, so confirmation_sent_at stays null; with one it
  // starts at now().
  const account = await one<Account>(
    sql,
    `insert into auth.users (email, encrypted_password, raw_user_meta_data, raw_app_meta_data,
       confirmation_sent_at)
     values ($1, $2, $3, $4, case when $2::text is null then null else now() end) returning *`,
    [made.email, made.hash, made.words, { provider: made.provider, providers: [made.provider] }],
  );
  // An email identity has the account's own id as provider_id. Other providers get their row from
  // accountOfProvider.
  if (made.provider === 'email') {
    await sql.query(
      `insert into auth.identities (user_id, provider, provider_id, identity_data)
       values ($1, 'email', $1::uuid::text, $2)`,
      [account.id, { sub: account.id, email: made.email }],
    );
  }
  return account;
}

/** The account behind a provider's person; one with the same address is theirs already. */
export async function accountOfProvider(
  sql: Sql,
  provider: string,
  email: string,
  name: string,
): Promise<string> {
  const words = { full_name: name, name, email, email_verified: true };
  const account =
    (await accountByEmail(sql, email)) ??
    (await createAccount(sql, { email, hash: null, words, provider }));
  // Has to follow the lookup, which may have found an account that someone signed up with this
  // address but never confirmed.
  await confirmOwner(sql, account.id);
  await sql.query(
    `insert into auth.identities (user_id, provider, provider_id, identity_data)
     values ($1, $2, $3, $4)
     on conflict (provider, provider_id) do update
       set identity_data = excluded.identity_data, last_sign_in_at = now(), updated_at = now()`,
    [account.id, provider, email, words],
  );
  // Runs after the identity is stored, so that the list includes it: an email account that now
  // comes with google gets ["email", "google"]. The || keeps older keys and overwrites those of
  // the same name.
  await sql.query(
    `update auth.users set updated_at = now(),
       raw_user_meta_data = raw_user_meta_data || $2::jsonb,
       raw_app_meta_data = raw_app_meta_data || jsonb_build_object('providers',
         (select jsonb_agg(provider order by created_at) from auth.identities where user_id = $1))
     where id = $1`,
    [account.id, words],
  );
  return account.id;
}

/** Proves an address by another way than its sign-up, whose password may be a stranger's. */
export async function confirmOwner(sql: Sql, userId: string): Promise<void> {
  const { affectedRows } = await sql.query(
    `update auth.users set email_confirmed_at = now(), encrypted_password = null
     where id = $1 and email_confirmed_at is null`,
    [userId],
  );
  // An account confirmed earlier matches no row, and keeps its password and its tokens.
  if (!affectedRows) return;
  await sql.query(`delete from auth.one_time_tokens where user_id = $1 and kind = 'confirm'`, [
    userId,
  ]);
}

/** Looks like the record of a new account, and stands for none. */
export function strangerWith(email: string, words: Record<string, unknown>): Account {
  const now = new Date();
  return {
    id: randomUUID(),
    email,
    encrypted_password: null,
    email_confirmed_at: null,
    confirmation_sent_at: now,
    recovery_sent_at: null,
    last_sign_in_at: null,
    raw_app_meta_data: { provider: 'email', providers: ['email'] },
    raw_user_meta_data: words,
    created_at: now,
    updated_at: now,
  };
}
