/*
 * Answers sign-up, sign-in, session and password requests against a Postgres database. A request
 * enters through `answer`, which picks one private method by verb and path; replies are returned
 * and refusals are thrown. Sign-up and recovery store a one-time secret and mail two links that
 * carry it. The secret comes back through `#verify`, which opens a session, or through
 * `#openLink`, which redirects the browser, with a code if a challenge was stored. Provider
 * sign-in ends in such a code too, and `#exchange` trades it for a session once the verifier fits
 * the challenge.
 */
import {
  accountByEmail,
  accountOfProvider,
  createAccount,
  strangerWith,
} from './account-records.ts';
import {
  type Account,
  type Accounts,
  authRefusal,
  type Bearer,
  describeUser,
  one,
  userRecord,
} from './accounts.ts';
import {
  challengeOf,
  emailOf,
  inputOf,
  isEmail,
  LONGEST_TEXT,
  newPasswordOf,
  personalDataOf,
  textOf,
} from './auth-input.ts';
import type { Call, Reply } from './call.ts';
import type { Database } from './database.ts';
import type { Mailbox } from './mail.ts';
import { newCode, newLink, redeem } from './one-time-secrets.ts';
import { PROVIDERS, providerPage } from './provider-page.ts';
import type { Redirects } from './redirects.ts';
import { digestOf, fitsChallenge, hashPassword, passwordFits } from './secrets.ts';

interface Settings {
  /** This service's own address, for the links in letters. */
  url: string;
  /**
   * Base of the second link in a letter; `#links` puts the path `/app/auth` on it.
   */
  siteOrigin: string;
  /**
   * The least time between two letters of one kind to the same account, enforced by `#needPause`.
   */
  letters: { pauseSeconds: number };
}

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

  /**
   * Verb and path are matched together and exactly, so `GET verify` (a followed link) and `POST
   * verify` (a page handing in a token) are separate operations.
   */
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
        // This method is not async, so an unknown path throws at once instead of giving a rejected
        // promise. A caller has to guard the call itself and not only the promise.
        throw authRefusal(404, 'not_found', `There is no ${call.method} /auth/v1/${call.path}`);
    }
  }

  /**
   * Creates an account or renews one that is still unconfirmed, then mails the links. No session
   * is opened here: the reply holds just the user, and signing in has to wait for the
   * confirmation.
   */
  async #signUp(call: Call): Promise<Reply> {
    const input = inputOf(call);
    const email = emailOf(input.email);
    const password = newPasswordOf(input.password);
    const given = personalDataOf(input.data);
    // Hashing comes before the lookup, so a request for an address that is already confirmed goes
    // through it as well.
    const hash = await hashPassword(password);
    const made = await this.#database.own(async (sql) => {
      const before = await accountByEmail(sql, email);
      // A confirmed account is left untouched: null skips the update, the link and the letter, and
      // leads to the made-up user below.
      if (before?.email_confirmed_at) return null;
      this.#needPause(before?.confirmation_sent_at);
      // Who only asks for another letter has said who they are before.
      const saysNothing = Object.keys(given).length === 0;
      // New details replace the stored ones as a whole, while an empty set keeps them. With `{
      // name: 'Ann' }` stored, a repeat without data keeps the name, but a repeat with `{ city:
      // 'Kiel' }` leaves only the city.
      const words = before && saysNothing ? before.raw_user_meta_data : given;
      const account = before
        ? await one<Account>(
            sql,
            `update auth.users set encrypted_password = $2, raw_user_meta_data = $3,
               confirmation_sent_at = now(), updated_at = now() where id = $1 returning *`,
            [before.id, hash, words],
          )
        : await createAccount(sql, { email, hash, words, provider: 'email' });
      // The link carries its own copy of the hash and the details given in this very request,
      // besides what was written to the account row.
      const secret = await newLink(sql, account.id, 'confirm', challengeOf(input), {
        hash,
        words,
      });
      return { account, secret, user: await describeUser(sql, account) };
    });
    // Somebody who tries out addresses must not learn which of them have an account.
    if (!made) return { status: 200, body: userRecord(strangerWith(email, given), []) };
    // The letter goes out after the database work is done. `confirmation_sent_at` is set by then,
    // so a failed delivery still starts the pause for the next attempt.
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

  /**
   * The grant type is read from the query string, while the credentials themselves come from the
   * body.
   */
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
    // The check also runs when there is no account, with null in place of the hash, and both
    // failures end in the same refusal. The reply therefore doesn't tell an unknown address from a
    // wrong password.
    const fits = await passwordFits(password, account?.encrypted_password ?? null);
    if (!account || !fits) {
      throw authRefusal(400, 'invalid_credentials', 'Invalid login credentials');
    }
    // This has to stay behind the password check, so that only somebody who knows the password
    // learns that the address still awaits confirmation.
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
      return { status: 200, body: refreshed.body };
    }
    // Only a token that was used before gets an answer of its own; every other failure is reported
    // as not found.
    throw refreshed.kind === 'used'
      ? authRefusal(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
      : authRefusal(
          400,
          'refresh_token_not_found',
          'Invalid Refresh Token: Refresh Token Not Found',
        );
  }

  /**
   * Second half of a sign-in that ended in a redirect: the page hands in the code from the address
   * together with the verifier whose challenge was stored when the sign-in began.
   */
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
    // Deleting and reading in one statement means that of two requests with the same code only one
    // gets the row. An expired row is deleted too, and `fresh` then makes it fail just like a code
    // that never existed.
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
    // The session records the method stored with the code: `otp` for a link from a letter, `oauth`
    // for a provider.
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
    // The test is for undefined, so even a null in either field is refused rather than ignored.
    if (input.email !== undefined || input.phone !== undefined) {
      throw authRefusal(
        422,
        'validation_failed',
        'The address of an account cannot be changed here',
      );
    }
    // Without a new password this stays the current hash, and the update below writes the same
    // value back.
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
    // The update merges these with `||`, which works on top-level keys: a key given here
    // overwrites the stored one, and stored keys that are not given stay. Sign-up, by contrast,
    // replaces the whole object.
    const words = personalDataOf(input.data, account.raw_user_meta_data);
    const user = await this.#database.own(async (sql) => {
      const changed = await one<Account>(
        sql,
        `update auth.users set encrypted_password = $2, updated_at = now(),
           raw_user_meta_data = raw_user_meta_data || $3::jsonb where id = $1 returning *`,
        [account.id, hash, words],
      );
      // All other sign-ins end, since somebody else may have known the old password.
      if (input.password !== undefined) {
        // The session that made the request is spared, so the person stays signed in where the
        // password was changed.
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
    // Without a scope all sessions of the account end, including the one that asks.
    const scope = call.query.get('scope') ?? 'global';
    const which = SIGN_OUT.get(scope);
    if (!which) throw authRefusal(400, 'validation_failed', `Unsupported logout scope "${scope}"`);
    // Only the fixed text from `SIGN_OUT` enters the statement; the scope from the request is
    // merely a key. The null test keeps `$2` in use for `global`, whose condition is just `true`:
    // Postgres rejects a call that binds a parameter the statement doesn't mention.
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
      // Without an account nothing is stored or sent, and the reply is the same empty object that
      // follows a letter.
      if (!account) return null;
      this.#needPause(account.recovery_sent_at);
      // Set before the letter is sent, so the pause runs even if delivery fails.
      await sql.query('update auth.users set recovery_sent_at = now() where id = $1', [account.id]);
      return newLink(sql, account.id, 'recovery', challengeOf(input));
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

  /** Signs in with the token of an e-mail link that a page hands in. */
  async #verify(call: Call): Promise<Reply> {
    const input = inputOf(call);
    const secret = textOf(input.token_hash, 'token_hash');
    const session = await this.#database.own(async (sql) => {
      const token = await redeem(sql, secret, textOf(input.type, 'type'));
      // A secret that can't be redeemed passes through as a falsy value, so no session is opened
      // and the refusal below follows.
      return token && this.#accounts.openSession(sql, token.user_id, 'otp');
    });
    if (!session) throw authRefusal(403, 'otp_expired', 'Email link is invalid or has expired');
    return { status: 200, body: session };
  }

  /** The person follows the link of a letter, and is sent on with a code for the waiting page. */
  async #openLink(call: Call): Promise<Reply> {
    const target = this.#redirects.allowed(call.query.get('redirect_to'));
    const secret = call.query.get('token') ?? '';
    // Three outcomes: null if the secret wasn't accepted, an empty text if it was redeemed but no
    // challenge came with it, and otherwise a code. The empty text must not be confused with null,
    // since that link did work.
    const code = await this.#database.own(async (sql) => {
      const token = await redeem(sql, secret, call.query.get('type') ?? '');
      if (!token) return null;
      if (!token.code_challenge) return '';
      return newCode(sql, token.user_id, 'otp', {
        text: token.code_challenge,
        method: token.code_challenge_method ?? 'plain',
      });
    });
    // A browser is waiting here, so a failure travels to the target page as parameters instead of
    // being thrown as a refusal.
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

  /**
   * Serves both the first visit, with the fields from the query, and a rejected form, with the
   * fields that were posted. With a problem the same page is shown again under status 400.
   */
  async #showProvider(fields: URLSearchParams, problem: string | null): Promise<Reply> {
    const provider = fields.get('provider') ?? '';
    // A plain lookup would also find inherited names such as `toString`; `hasOwn` accepts just the
    // listed providers.
    if (!Object.hasOwn(PROVIDERS, provider)) {
      throw authRefusal(400, 'validation_failed', 'Unsupported provider: provider is not enabled');
    }
    if (!fields.get('code_challenge')) {
      throw authRefusal(400, 'validation_failed', 'A provider sign-in needs a code_challenge');
    }
    // Up to five people who signed in through this provider, the latest first, to be offered on
    // the page.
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
    // The form arrives URL-encoded, so the raw body is parsed here and not through `inputOf`,
    // which the JSON operations use.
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
    // `#showProvider` tests the same two conditions and throws, so this call ends in its refusal
    // and not in a page.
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

  /** Refuses a letter that follows too soon on one of the same kind. */
  #needPause(lastLetter: Date | null | undefined): void {
    const { pauseSeconds } = this.#settings.letters;
    const left = ((lastLetter?.getTime() ?? 0) - Date.now()) / 1000 + pauseSeconds;
    if (left <= 0) return;
    const message = `For security purposes, you can only request this after ${Math.ceil(left)} seconds.`;
    throw authRefusal(429, 'over_email_send_rate_limit', message);
  }

  /** The links of a letter: one for the browser that asked, one that works on every device. */
  #links(
    secret: string,
    kind: 'confirm' | 'recovery',
    redirectTo: string | null,
  ): [string, string] {
    // The leading slash replaces any path that the configured address has.
    const here = new URL('/auth/v1/verify', this.#settings.url);
    here.search = new URLSearchParams({
      token: secret,
      type: kind === 'confirm' ? 'signup' : 'recovery',
      redirect_to: this.#redirects.allowed(redirectTo).href,
    }).toString();
    // Both links carry the same secret, but name a confirmation differently: `signup` above and
    // `email` here. Whatever redeems the secret has to accept both types.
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

/**
 * Narrows the result of `bearer` to the signed-in case, so that callers can use the account and
 * session id without further checks. A missing token gives 401, and every other failure 403.
 */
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
    case 'deleted':
      throw authRefusal(403, 'user_not_found', 'User from sub claim in JWT does not exist');
    default:
      throw authRefusal(403, 'bad_jwt', 'invalid JWT: the token is not valid for an account');
  }
}

/**
 * Changes the URL it is given, so callers must pass one that nobody else holds on to. Parameters
 * already there stay unless they share a name. Status 303 makes the browser follow with GET even
 * after a posted form, and `no-store` keeps a one-time code out of caches.
 */
function sendTo(target: URL, parameters: Record<string, string>): Reply {
  for (const [name, value] of Object.entries(parameters)) target.searchParams.set(name, value);
  return { status: 303, headers: { location: target.href, 'cache-control': 'no-store' } };
}
