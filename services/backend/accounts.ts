/*
 * Decides who a request speaks for, and opens, renews and describes sessions. An access token is
 * signed and carries the session's id, yet bearer still looks up that session and its user, so
 * deleting the row ends the token before its time. openSession and refresh both finish in the
 * private #handOut, which signs the claims and wraps them with a refresh token and the user
 * record. Refresh tokens form a chain through their parent column, and refresh reads that chain to
 * tell a lost answer from a stolen token.
 */
import type { IncomingHttpHeaders } from 'node:http';
import { bearerOf, Refusal } from './call.ts';
import type { Database, Sql } from './database.ts';
import { newSecret } from './secrets.ts';
import type { Signer } from './signing.ts';

/** How long what we hand out is good for; tests shorten it. */
export interface TokenLives {
  sessionSeconds: number;
  tileSeconds: number;
}

/**
 * A row of auth.users under its column names, since the queries here select or return * straight
 * into it.
 */
export interface Account {
  id: string;
  email: string;
  encrypted_password: string | null;
  email_confirmed_at: Date | null;
  confirmation_sent_at: Date | null;
  recovery_sent_at: Date | null;
  last_sign_in_at: Date | null;
  raw_app_meta_data: Record<string, unknown>;
  raw_user_meta_data: Record<string, unknown>;
  created_at: Date;
  updated_at: Date;
}

/**
 * Only 'signed-in' carries an account. 'ended' means the user exists but the session doesn't;
 * 'deleted' means that the user is gone too.
 */
export type Bearer =
  | { kind: 'signed-in'; account: Account; sessionId: string }
  | { kind: 'missing' | 'invalid' | 'anonymous' | 'ended' | 'deleted' };

export type Refreshed = { kind: 'session'; body: object } | { kind: 'unknown' | 'used' };

/** An answer that was lost on the way is asked for again within this time. */
const REUSE_SECONDS = 10;

/**
 * Fields in more are spread last, beside code and message, as newPasswordOf does with its
 * weak_password reasons.
 */
export function authRefusal(status: number, code: string, message: string, more = {}): Refusal {
  return new Refusal(status, { code, message, ...more });
}

/** Accounts and their sessions: who may act as whom, and for how long. */
export class Accounts {
  readonly #database: Database;
  readonly #signer: Signer;
  readonly #lives: TokenLives;

  constructor(database: Database, signer: Signer, lives: TokenLives) {
    this.#database = database;
    this.#signer = signer;
    this.#lives = lives;
  }

  /** Who sent the request, as far as it can be trusted now. */
  async bearer(headers: IncomingHttpHeaders): Promise<Bearer> {
    const token = bearerOf(headers);
    if (!token) return { kind: 'missing' };
    const read = this.#signer.read(token);
    if (read.kind !== 'valid') return { kind: 'invalid' };
    const { role, sub, session_id: sessionId } = read.claims;
    // A token can be validly signed and still belong to nobody, as the anon key does.
    if (role !== 'authenticated' || !sub || !sessionId) return { kind: 'anonymous' };
    // One query answers both questions. The session must also belong to the user named in the
    // token, or is_open comes back false.
    const { rows } = await this.#database.own((sql) =>
      sql.query<Account & { is_open: boolean }>(
        `select u.*, exists (select from auth.sessions where id = $1 and user_id = u.id) as is_open
         from auth.users u where u.id = $2`,
        [sessionId, sub],
      ),
    );
    if (!rows[0]) return { kind: 'deleted' };
    // Takes is_open off again, so that the account holds nothing but columns of the user.
    const { is_open: isOpen, ...account } = rows[0];
    return isOpen ? { kind: 'signed-in', account, sessionId } : { kind: 'ended' };
  }

  async openSession(sql: Sql, userId: string, method: string): Promise<object> {
    // Updating first and reading the row back lets the answer already show the new
    // last_sign_in_at. An unknown userId makes one throw before a session is written.
    const account = await one<Account>(
      sql,
      'update auth.users set last_sign_in_at = now() where id = $1 returning *',
      [userId],
    );
    const session = await one<{ id: string }>(
      sql,
      'insert into auth.sessions (user_id, method) values ($1, $2) returning id',
      [userId, method],
    );
    // The first token of a session has no parent.
    const token = await newRefreshToken(sql, session.id, null);
    return this.#handOut(sql, account, session.id, method, token);
  }

  /**
   * A refresh token is good once. It may come again when the answer to it was lost: for a moment,
   * or for as long as nobody has used its successor. After that one of its two bearers has stolen
   * it, nobody can say which, and the whole session ends.
   */
  refresh(token: string): Promise<Refreshed> {
    return this.#database.own(async (sql) => {
      const { rows } = await sql.query<{
        spent: boolean;
        lately: boolean;
        id: string;
        user_id: string;
        method: string;
      }>(
        `select t.spent_at is not null as spent,
           coalesce(t.spent_at > now() - make_interval(secs => $2), false) as lately,
           s.id, s.user_id, s.method
         from auth.refresh_tokens t join auth.sessions s on s.id = t.session_id
         where t.token = $1`,
        [token, REUSE_SECONDS],
      );
      const found = rows[0];
      // The join also drops tokens whose session is gone, so after a theft each token of that
      // session is 'unknown'.
      if (!found) return { kind: 'unknown' };
      const account = await one<Account>(sql, 'select * from auth.users where id = $1', [
        found.user_id,
      ]);
      const handOut = async (next: string): Promise<Refreshed> => ({
        kind: 'session',
        body: await this.#handOut(sql, account, found.id, found.method, next),
      });
      if (found.spent) {
        // Finds the newest token of the session that nobody has used yet.
        const active = await sql.query<{ token: string; parent: string | null }>(
          `select token, parent from auth.refresh_tokens
           where session_id = $1 and spent_at is null order by id desc limit 1`,
          [found.id],
        );
        // Say A was exchanged for B and the answer was lost. B is unspent and its parent is A, so
        // A gets B again, however much later it comes.
        if (active.rows[0]?.parent === token) return handOut(active.rows[0].token);
        // Here the successor has been used as well. Within REUSE_SECONDS of the first use that may
        // be two tabs at once, and the token gets another child; later it counts as theft.
        if (!found.lately) {
          await sql.query('delete from auth.sessions where id = $1', [found.id]);
          return { kind: 'used' };
        }
      }
      // The coalesce keeps the time of the first use, so that repeated requests can't stretch the
      // ten seconds.
      await sql.query(
        'update auth.refresh_tokens set spent_at = coalesce(spent_at, now()) where token = $1',
        [token],
      );
      return handOut(await newRefreshToken(sql, found.id, token));
    });
  }

  /**
   * Signs an access token for the account as it was just read and pairs it with the refresh token
   * given. Changes to the account's data reach the claims only with the next token.
   */
  async #handOut(
    sql: Sql,
    account: Account,
    sessionId: string,
    method: string,
    refreshToken: string,
  ): Promise<object> {
    // Token times are whole seconds, not the milliseconds of Date.now(). At 1000.9 seconds now is
    // 1000, and with 3600 sessionSeconds exp is 4600.
    const now = Math.floor(Date.now() / 1000);
    const expiresAt = now + this.#lives.sessionSeconds;
    const accessToken = this.#signer.sign({
      iss: 'local-backend',
      aud: 'authenticated',
      role: 'authenticated',
      sub: account.id,
      email: account.email,
      phone: '',
      app_metadata: account.raw_app_meta_data,
      user_metadata: account.raw_user_meta_data,
      aal: 'aal1',
      amr: [{ method, timestamp: now }],
      session_id: sessionId,
      is_anonymous: false,
      iat: now,
      exp: expiresAt,
    });
    return {
      access_token: accessToken,
      token_type: 'bearer',
      expires_in: this.#lives.sessionSeconds,
      expires_at: expiresAt,
      refresh_token: refreshToken,
      user: await describeUser(sql, account),
    };
  }
}

async function newRefreshToken(
  sql: Sql,
  sessionId: string,
  parent: string | null,
): Promise<string> {
  const token = newSecret();
  await sql.query(
    'insert into auth.refresh_tokens (token, parent, session_id) values ($1, $2, $3)',
    [token, parent, sessionId],
  );
  return token;
}

/** The user record as the client library keeps it. */
export async function describeUser(sql: Sql, account: Account): Promise<object> {
  // The provider's own id goes out as id, and the key of the row as identity_id.
  const { rows } = await sql.query<Record<string, unknown>>(
    `select id as identity_id, provider_id as id, user_id, identity_data, provider,
       last_sign_in_at, created_at, updated_at
     from auth.identities where user_id = $1 order by created_at`,
    [account.id],
  );
  return userRecord(account, rows);
}

/**
 * Dates that are null become undefined, which JSON leaves out, so a client sees no
 * email_confirmed_at at all before the address is confirmed.
 */
export function userRecord(account: Account, identities: object[]): object {
  return {
    id: account.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: account.email,
    phone: '',
    email_confirmed_at: account.email_confirmed_at ?? undefined,
    confirmed_at: account.email_confirmed_at ?? undefined,
    confirmation_sent_at: account.confirmation_sent_at ?? undefined,
    recovery_sent_at: account.recovery_sent_at ?? undefined,
    last_sign_in_at: account.last_sign_in_at ?? undefined,
    app_metadata: account.raw_app_meta_data,
    user_metadata: account.raw_user_meta_data,
    identities,
    created_at: account.created_at,
    updated_at: account.updated_at,
    is_anonymous: false,
  };
}

/**
 * For statements that must yield a row, such as an insert with returning. The error names the
 * statement but not its values, which may hold hashes or tokens.
 */
export async function one<Row>(sql: Sql, text: string, values: unknown[]): Promise<Row> {
  const { rows } = await sql.query<Row>(text, values);
  if (!rows[0]) throw new Error(`no row from: ${text}`);
  return rows[0];
}
