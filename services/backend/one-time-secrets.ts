/*
 * Makes and spends secrets that stand for an account for a while: links in letters and codes for a
 * waiting page. newLink and newCode give the plain secret to the caller and store only its digest,
 * so it can't be had from the table again. redeem digests what comes in, deletes the matching row
 * and acts by its kind. All of it runs on the sql that the caller passes.
 */
import { confirmOwner } from './account-records.ts';
import type { Challenge } from './auth-input.ts';
import type { Sql } from './database.ts';
import { digestOf, newSecret } from './secrets.ts';

interface OneTimeToken {
  user_id: string;
  kind: 'confirm' | 'recovery';
  encrypted_password: string | null;
  raw_user_meta_data: Record<string, unknown> | null;
  code_challenge: string | null;
  code_challenge_method: string | null;
}

const LINK_HOURS = { confirm: 24, recovery: 1 };
const LINK_KINDS: Readonly<Record<string, 'confirm' | 'recovery'>> = {
  signup: 'confirm',
  email: 'confirm',
  recovery: 'recovery',
};

/** Makes the secret of a link that goes out in a letter. */
export async function newLink(
  sql: Sql,
  userId: string,
  kind: 'confirm' | 'recovery',
  challenge: Challenge | null,
  chosen?: { hash: string; words: object },
): Promise<string> {
  const secret = newSecret();
  await sql.query('delete from auth.one_time_tokens where expires_at < now()');
  // A new recovery link ends the earlier ones; confirm links may stand side by side, each with its
  // own password hash and words.
  if (kind === 'recovery') {
    await sql.query('delete from auth.one_time_tokens where user_id = $1 and kind = $2', [
      userId,
      kind,
    ]);
  }
  await sql.query(
    `insert into auth.one_time_tokens (token_hash, user_id, kind, encrypted_password,
       raw_user_meta_data, code_challenge, code_challenge_method, expires_at)
     values ($1, $2, $3, $4, $5, $6, $7, now() + make_interval(hours => $8))`,
    [
      digestOf(secret),
      userId,
      kind,
      chosen?.hash ?? null,
      chosen?.words ?? null,
      challenge?.text ?? null,
      challenge?.method ?? null,
      LINK_HOURS[kind],
    ],
  );
  return secret;
}

/** Spends the token of a letter and does to the account what the letter was for. */
export async function redeem(sql: Sql, secret: string, type: string): Promise<OneTimeToken | null> {
  const kind = Object.hasOwn(LINK_KINDS, type) ? LINK_KINDS[type] : undefined;
  if (!kind) return null;
  // Looking up and deleting are one statement, so of two tries with the same secret only one gets
  // the row.
  const { rows } = await sql.query<OneTimeToken>(
    `delete from auth.one_time_tokens where token_hash = $1 and kind = $2 and expires_at > now()
     returning *`,
    [digestOf(secret), kind],
  );
  const token = rows[0];
  if (!token) return null;
  if (kind === 'confirm') {
    // The password and words come from the link that was opened. The null check leaves an account
    // that is already confirmed as it is.
    await sql.query(
      `update auth.users set email_confirmed_at = now(), updated_at = now(),
         encrypted_password = $2, raw_user_meta_data = $3
       where id = $1 and email_confirmed_at is null`,
      [token.user_id, token.encrypted_password, token.raw_user_meta_data],
    );
    // The other confirm links may carry other passwords and have nothing left to do once one has
    // been opened.
    await sql.query(`delete from auth.one_time_tokens where user_id = $1 and kind = 'confirm'`, [
      token.user_id,
    ]);
  } else {
    await confirmOwner(sql, token.user_id);
  }
  return token;
}

/** Makes the code with which a waiting page fetches its session. */
export async function newCode(
  sql: Sql,
  userId: string,
  method: string,
  challenge: Challenge,
): Promise<string> {
  const code = newSecret();
  await sql.query('delete from auth.flow_codes where expires_at < now()');
  await sql.query(
    `insert into auth.flow_codes (code_hash, user_id, method, code_challenge,
       code_challenge_method, expires_at)
     values ($1, $2, $3, $4, $5, now() + interval '5 minutes')`,
    [digestOf(code), userId, method, challenge.text, challenge.method],
  );
  return code;
}
