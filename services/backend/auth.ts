import { randomUUID } from 'node:crypto';
import {
  type Account,
  type Accounts,
  authRefusal,
  type Bearer,
  describeUser,
  one,
  userRecord,
} from './accounts.ts';
import { type Call, isObject, type Reply, readObject } from './call.ts';
import type { Database, Sql } from './database.ts';
import type { Mailbox } from './mail.ts';
import { PROVIDERS, providerPage } from './provider-page.ts';
import type { Redirects } from './redirects.ts';
import { digestOf, fitsChallenge, hashPassword, newSecret, passwordFits } from './secrets.ts';

interface Settings {
  /** This service's own address, for the links in letters. */
  url: string;
  siteOrigin: string;
}

/** What the page proves later: that the code went back to the one who asked. */
interface Challenge {
  text: string;
  method: string;
}

interface OneTimeToken {
  user_id: string;
  kind: 'confirm' | 'recovery';
  encrypted_password: string | null;
  raw_user_meta_data: Record<string, unknown> | null;
  code_challenge: string | null;
  code_challenge_method: string | null;
}

const SHORTEST_PASSWORD = 6;
const LONGEST_TEXT = 1_000;
const LINK_HOURS = { confirm: 24, recovery: 1 };
const LINK_KINDS: Readonly<Record<string, 'confirm' | 'recovery'>> = {
  signup: 'confirm',
  email: 'confirm',
  recovery: 'recovery',
};

/** Sessions ended by each scope; $2 is the one that asks. */
const SIGN_OUT = new Map([
  ['global', 'true'],
  ['local', 'id = $2'],
  ['others', 'id <> $2'],
]);

/** Sign-up, sign-in and everything else below `/auth/v1/`. */
export class Auth {
  readonly #database: Database;
  readonly #accounts: Accounts;
  readonly #mailbox: Mailbox;
  readonly #redirects: Redirects;
  readonly #settings: Settings;

  constructor(
    database: Database,
    accounts: Accounts,
    mailbox: Mailbox,
    redirects: Redirects,
    settings: Settings,
  ) {
    this.#database = database;
    this.#accounts = accounts;
    this.#mailbox = mailbox;
    this.#redirects = redirects;
    this.#settings = settings;
  }

  answer(call: Call): Promise<Reply> {
    switch (`${call.method} ${call.path}`) {
      case 'POST signup':
        return this.#signUp(call);
      case 'POST token':
        return this.#token(call);
      case 'GET health':
        return Promise.resolve({ status: 200, body: { name: 'local-backend' } });
      case 'GET user':
        return this.#readUser(call);
      case 'PUT user':
        return this.#changeUser(call);
      case 'POST logout':
        return this.#signOut(call);
      case 'POST recover':
        return this.#recover(call);
      case 'POST verify':
        return this.#verify(call);
      case 'GET verify':
        return this.#openLink(call);
      case 'GET authorize':
        return this.#authorize(call);
      case 'POST callback':
        return this.#providerChosen(call);
      default:
        throw authRefusal(404, 'not_found', `There is no ${call.method} /auth/v1/${call.path}`);
    }
  }

  async #signUp(call: Call): Promise<Reply> {
    const input = inputOf(call);
    const email = emailOf(input.email);
    const password = newPasswordOf(input.password);
    const words = isObject(input.data) ? input.data : {};
    const hash = await hashPassword(password);
    const made = await this.#database.own(async (sql) => {
      const before = await accountByEmail(sql, email);
      if (before?.email_confirmed_at) return null;
      const account = before
        ? await one<Account>(
            sql,
            `update auth.users set encrypted_password = $2, raw_user_meta_data = $3,
               confirmation_sent_at = now(), updated_at = now() where id = $1 returning *`,
            [before.id, hash, words],
          )
        : await createAccount(sql, { email, hash, words, provider: 'email' });
      const secret = await this.#newLink(sql, account.id, 'confirm', challengeOf(input), {
        hash,
        words,
      });
      return { account, secret, user: await describeUser(sql, account) };
    });
    // Somebody who tries out addresses must not learn which of them have an account.
    if (!made) return { status: 200, body: userRecord(strangerWith(email, words), []) };
    await this.#mailbox.send({
      to: email,
      subject: 'Confirm your DUDAriva account',
      text: letter(
        'Open this link to confirm your address and finish creating your account:',
        this.#links(made.secret, 'confirm', call.query.get('redirect_to')),
      ),
    });
    return { status: 200, body: made.user };
  }

  async #token(call: Call): Promise<Reply> {
    const input = inputOf(call);
    switch (call.query.get('grant_type')) {
      case 'password':
        return this.#withPassword(input);
      case 'refresh_token':
        return this.#refresh(textOf(input.refresh_token, 'refresh_token'));
      case 'pkce':
        return this.#exchange(input);
      default:
        throw authRefusal(400, 'invalid_grant', 'unsupported_grant_type');
    }
  }

  async #withPassword(input: Record<string, unknown>): Promise<Reply> {
    const email = emailOf(input.email);
    const password = textOf(input.password, 'password');
    const account = await this.#database.own((sql) => accountByEmail(sql, email));
    const fits = await passwordFits(password, account?.encrypted_password ?? null);
    if (!account || !fits) {
      throw authRefusal(400, 'invalid_credentials', 'Invalid login credentials');
    }
    if (!account.email_confirmed_at) {
      throw authRefusal(400, 'email_not_confirmed', 'Email not confirmed');
    }
    const session = await this.#database.own((sql) =>
      this.#accounts.openSession(sql, account.id, 'password'),
    );
    return { status: 200, body: session };
  }

  async #refresh(token: string): Promise<Reply> {
    const refreshed = await this.#accounts.refresh(token);
    if (refreshed.kind === 'session') {
      return { status: 200, body: refreshed.body, undelivered: refreshed.undo };
    }
    throw refreshed.kind === 'used'
      ? authRefusal(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
      : authRefusal(
          400,
          'refresh_token_not_found',
          'Invalid Refresh Token: Refresh Token Not Found',
        );
  }

  async #exchange(input: Record<string, unknown>): Promise<Reply> {
    const code = textOf(input.auth_code, 'auth_code');
    const verifier = textOf(input.code_verifier, 'code_verifier');
    // The code goes first and for good, whatever the verifier turns out to be.
    const { rows } = await this.#database.own((sql) =>
      sql.query<{
        user_id: string;
        method: string;
        code_challenge: string;
        code_challenge_method: string;
        fresh: boolean;
      }>(
        'delete from auth.flow_codes where code_hash = $1 returning *, expires_at > now() as fresh',
        [digestOf(code)],
      ),
    );
    const flow = rows[0];
    if (!flow?.fresh) {
      throw authRefusal(
        404,
        'flow_state_not_found',
        'invalid flow state, no valid flow state found',
      );
    }
    if (!fitsChallenge(verifier, flow.code_challenge, flow.code_challenge_method)) {
      throw authRefusal(
        400,
        'bad_code_verifier',
        'code challenge does not match previously saved code verifier',
      );
    }
    const session = await this.#database.own((sql) =>
      this.#accounts.openSession(sql, flow.user_id, flow.method),
    );
    return { status: 200, body: session };
  }

  async #readUser(call: Call): Promise<Reply> {
    const { account } = signedIn(await this.#accounts.bearer(call.headers));
    return { status: 200, body: await this.#database.own((sql) => describeUser(sql, account)) };
  }

  async #changeUser(call: Call): Promise<Reply> {
    const { account, sessionId } = signedIn(await this.#accounts.bearer(call.headers));
    const input = inputOf(call);
    if (input.email !== undefined || input.phone !== undefined) {
      throw authRefusal(
        422,
        'validation_failed',
        'The address of an account cannot be changed here',
      );
    }
    let hash = account.encrypted_password;
    if (input.password !== undefined) {
      const password = newPasswordOf(input.password);
      if (await passwordFits(password, hash)) {
        throw authRefusal(
          422,
          'same_password',
          'New password should be different from the old password.',
        );
      }
      hash = await hashPassword(password);
    }
    const words = isObject(input.data) ? input.data : {};
    const user = await this.#database.own(async (sql) => {
      const changed = await one<Account>(
        sql,
        `update auth.users set encrypted_password = $2, updated_at = now(),
           raw_user_meta_data = raw_user_meta_data || $3::jsonb where id = $1 returning *`,
        [account.id, hash, words],
      );
      // Whoever knew the old password is out.
      if (input.password !== undefined) {
        await sql.query('delete from auth.sessions where user_id = $1 and id <> $2', [
          account.id,
          sessionId,
        ]);
      }
      return describeUser(sql, changed);
    });
    return { status: 200, body: user };
  }

  async #signOut(call: Call): Promise<Reply> {
    const { account, sessionId } = signedIn(await this.#accounts.bearer(call.headers));
    const scope = call.query.get('scope') ?? 'global';
    const which = SIGN_OUT.get(scope);
    if (!which) throw authRefusal(400, 'validation_failed', `Unsupported logout scope "${scope}"`);
    await this.#database.own((sql) =>
      sql.query(
        `delete from auth.sessions where user_id = $1 and $2::uuid is not null and ${which}`,
        [account.id, sessionId],
      ),
    );
    return { status: 204 };
  }

  async #recover(call: Call): Promise<Reply> {
    const input = inputOf(call);
    const email = emailOf(input.email);
    const secret = await this.#database.own(async (sql) => {
      const account = await accountByEmail(sql, email);
      if (!account) return null;
      await sql.query('update auth.users set recovery_sent_at = now() where id = $1', [account.id]);
      return this.#newLink(sql, account.id, 'recovery', challengeOf(input));
    });
    if (secret) {
      await this.#mailbox.send({
        to: email,
        subject: 'Reset your DUDAriva password',
        text: letter(
          'Open this link to choose a new password:',
          this.#links(secret, 'recovery', call.query.get('redirect_to')),
        ),
      });
    }
    return { status: 200, body: {} };
  }

  /** A page hands in the token itself. */
  async #verify(call: Call): Promise<Reply> {
    const input = inputOf(call);
    const secret = textOf(input.token_hash, 'token_hash');
    const session = await this.#database.own(async (sql) => {
      const token = await redeem(sql, secret, textOf(input.type, 'type'));
      return token && this.#accounts.openSession(sql, token.user_id, 'otp');
    });
    if (!session) throw authRefusal(403, 'otp_expired', 'Email link is invalid or has expired');
    return { status: 200, body: session };
  }

  /** The person follows the link of a letter, and is sent on with a code for the waiting page. */
  async #openLink(call: Call): Promise<Reply> {
    const target = this.#redirects.allowed(call.query.get('redirect_to'));
    const secret = call.query.get('token') ?? '';
    const code = await this.#database.own(async (sql) => {
      const token = await redeem(sql, secret, call.query.get('type') ?? '');
      if (!token) return null;
      if (!token.code_challenge) return '';
      return newCode(sql, token.user_id, 'otp', {
        text: token.code_challenge,
        method: token.code_challenge_method ?? 'plain',
      });
    });
    if (code === null) {
      return sendTo(target, {
        error: 'access_denied',
        error_code: 'otp_expired',
        error_description: 'Email link is invalid or has expired',
      });
    }
    return sendTo(target, code ? { code } : {});
  }

  async #authorize(call: Call): Promise<Reply> {
    return this.#showProvider(call.query, null);
  }

  async #showProvider(fields: URLSearchParams, problem: string | null): Promise<Reply> {
    const provider = fields.get('provider') ?? '';
    if (!Object.hasOwn(PROVIDERS, provider)) {
      throw authRefusal(400, 'validation_failed', 'Unsupported provider: provider is not enabled');
    }
    if (!fields.get('code_challenge')) {
      throw authRefusal(400, 'validation_failed', 'A provider sign-in needs a code_challenge');
    }
    const known = await this.#database.own((sql) =>
      sql.query<{ name: string; email: string }>(
        `select identity_data ->> 'full_name' as name, identity_data ->> 'email' as email
         from auth.identities where provider = $1 order by last_sign_in_at desc limit 5`,
        [provider],
      ),
    );
    return {
      status: problem ? 400 : 200,
      headers: {
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
        'cache-control': 'no-store',
      },
      body: providerPage(provider, fields, known.rows, problem),
    };
  }

  async #providerChosen(call: Call): Promise<Reply> {
    const fields = new URLSearchParams(call.body.toString());
    const target = this.#redirects.allowed(fields.get('redirect_to'));
    if (fields.has('cancel')) {
      return sendTo(target, {
        error: 'access_denied',
        error_description: 'The sign-in was cancelled',
      });
    }
    const provider = fields.get('provider') ?? '';
    const challenge = fields.get('code_challenge');
    // Somebody known comes as one text: the address, a blank, the name.
    const person = fields.get('known') ?? `${fields.get('email')?.trim()} ${fields.get('name')}`;
    const email = person.split(' ', 1)[0]!.toLowerCase();
    const name = person.slice(email.length).trim();
    if (!Object.hasOwn(PROVIDERS, provider) || !challenge) return this.#showProvider(fields, null);
    if (!isEmail(email) || !name) {
      return this.#showProvider(fields, 'Enter a name and an e-mail address.');
    }
    const code = await this.#database.own(async (sql) => {
      const id = await accountOfProvider(sql, provider, email, name.slice(0, LONGEST_TEXT));
      return newCode(sql, id, 'oauth', {
        text: challenge,
        method: fields.get('code_challenge_method') ?? 'plain',
      });
    });
    return sendTo(target, { code });
  }

  async #newLink(
    sql: Sql,
    userId: string,
    kind: 'confirm' | 'recovery',
    challenge: Challenge | null,
    chosen?: { hash: string; words: object },
  ): Promise<string> {
    const secret = newSecret();
    await sql.query('delete from auth.one_time_tokens where expires_at < now()');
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

  /** One link for the browser that asked, one that works on every device. */
  #links(
    secret: string,
    kind: 'confirm' | 'recovery',
    redirectTo: string | null,
  ): [string, string] {
    const here = new URL('/auth/v1/verify', this.#settings.url);
    here.search = new URLSearchParams({
      token: secret,
      type: kind === 'confirm' ? 'signup' : 'recovery',
      redirect_to: this.#redirects.allowed(redirectTo).href,
    }).toString();
    const anywhere = new URL('/app/auth', this.#settings.siteOrigin);
    anywhere.search = new URLSearchParams({
      token_hash: secret,
      type: kind === 'confirm' ? 'email' : 'recovery',
      purpose: kind === 'confirm' ? 'confirm' : 'reset',
      origin: 'web',
    }).toString();
    return [here.href, anywhere.href];
  }
}

function letter(ask: string, [here, anywhere]: [string, string]): string {
  return `${ask}

${here}

In another browser than the one that asked, or on another device, open this one instead:

${anywhere}

Each works once. If you did not ask for this letter, there is nothing to do.`;
}

function signedIn(bearer: Bearer): Extract<Bearer, { kind: 'signed-in' }> {
  switch (bearer.kind) {
    case 'signed-in':
      return bearer;
    case 'missing':
      throw authRefusal(401, 'no_authorization', 'This endpoint requires a valid Bearer token');
    case 'ended':
      throw authRefusal(
        403,
        'session_not_found',
        'Session from session_id claim in JWT does not exist',
      );
    default:
      throw authRefusal(403, 'bad_jwt', 'invalid JWT: the token is not valid for an account');
  }
}

/** Spends the token of a letter and does to the account what the letter was for. */
async function redeem(sql: Sql, secret: string, type: string): Promise<OneTimeToken | null> {
  const kind = Object.hasOwn(LINK_KINDS, type) ? LINK_KINDS[type] : undefined;
  if (!kind) return null;
  const { rows } = await sql.query<OneTimeToken>(
    `delete from auth.one_time_tokens where token_hash = $1 and kind = $2 and expires_at > now()
     returning *`,
    [digestOf(secret), kind],
  );
  const token = rows[0];
  if (!token) return null;
  if (kind === 'confirm') {
    await sql.query(
      `update auth.users set email_confirmed_at = now(), updated_at = now(),
         encrypted_password = $2, raw_user_meta_data = $3
       where id = $1 and email_confirmed_at is null`,
      [token.user_id, token.encrypted_password, token.raw_user_meta_data],
    );
    await sql.query(`delete from auth.one_time_tokens where user_id = $1 and kind = 'confirm'`, [
      token.user_id,
    ]);
  } else {
    await confirmOwner(sql, token.user_id);
  }
  return token;
}

/** Proves an address by another way than its sign-up, whose password may be a stranger's. */
async function confirmOwner(sql: Sql, userId: string): Promise<void> {
  const { affectedRows } = await sql.query(
    `update auth.users set email_confirmed_at = now(), encrypted_password = null
     where id = $1 and email_confirmed_at is null`,
    [userId],
  );
  if (!affectedRows) return;
  await sql.query(`delete from auth.one_time_tokens where user_id = $1 and kind = 'confirm'`, [
    userId,
  ]);
}

async function accountByEmail(sql: Sql, email: string): Promise<Account | undefined> {
  const { rows } = await sql.query<Account>('select * from auth.users where email = $1', [email]);
  return rows[0];
}

async function createAccount(
  sql: Sql,
  made: { email: string; hash: string | null; words: object; provider: string },
): Promise<Account> {
  const account = await one<Account>(
    sql,
    `insert into auth.users (email, encrypted_password, raw_user_meta_data, raw_app_meta_data,
       confirmation_sent_at)
     values ($1, $2, $3, $4, case when $2::text is null then null else now() end) returning *`,
    [made.email, made.hash, made.words, { provider: made.provider, providers: [made.provider] }],
  );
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
async function accountOfProvider(
  sql: Sql,
  provider: string,
  email: string,
  name: string,
): Promise<string> {
  const words = { full_name: name, name, email, email_verified: true };
  const account =
    (await accountByEmail(sql, email)) ??
    (await createAccount(sql, { email, hash: null, words, provider }));
  await confirmOwner(sql, account.id);
  await sql.query(
    `insert into auth.identities (user_id, provider, provider_id, identity_data)
     values ($1, $2, $3, $4)
     on conflict (provider, provider_id) do update
       set identity_data = excluded.identity_data, last_sign_in_at = now(), updated_at = now()`,
    [account.id, provider, email, words],
  );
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

async function newCode(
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

function sendTo(target: URL, parameters: Record<string, string>): Reply {
  for (const [name, value] of Object.entries(parameters)) target.searchParams.set(name, value);
  return { status: 303, headers: { location: target.href, 'cache-control': 'no-store' } };
}

/** Looks like the record of a new account, and stands for none. */
function strangerWith(email: string, words: Record<string, unknown>): Account {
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

function inputOf(call: Call): Record<string, unknown> {
  const input = readObject(call.body);
  if (!input) throw authRefusal(400, 'bad_json', 'Could not parse request body as JSON');
  return input;
}

function challengeOf(input: Record<string, unknown>): Challenge | null {
  const { code_challenge: text, code_challenge_method: method } = input;
  if (typeof text !== 'string' || text === '') return null;
  return { text, method: typeof method === 'string' ? method : 'plain' };
}

function emailOf(value: unknown): string {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : '';
  if (isEmail(email)) return email;
  throw authRefusal(400, 'validation_failed', 'Unable to validate email address: invalid format');
}

function isEmail(text: string): boolean {
  return text.length <= 255 && /^[^\s@]+@[^\s@]+$/.test(text);
}

function newPasswordOf(value: unknown): string {
  const password = textOf(value, 'password');
  if (password.length >= SHORTEST_PASSWORD) return password;
  throw authRefusal(
    422,
    'weak_password',
    `Password should be at least ${SHORTEST_PASSWORD} characters.`,
    { weak_password: { reasons: ['length'] } },
  );
}

function textOf(value: unknown, name: string): string {
  if (typeof value === 'string' && value !== '' && value.length <= LONGEST_TEXT) return value;
  throw authRefusal(400, 'validation_failed', `"${name}" is missing or not a text`);
}
