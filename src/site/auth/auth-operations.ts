import type { EmailOtpType } from '@supabase/auth-js';
import type { AuthBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { isFilledText, membersOf } from '../../lib/unknown-values.ts';
import { withinMs } from '../../lib/within-ms.ts';
import type { BackendClient } from '../backend/backend-client.ts';
import type { Provider } from './sign-in-providers.ts';

/** The sentence to show, or null when the step succeeded. A sign-in itself arrives as an auth event. */
type Outcome = Promise<string | null>;

export interface AuthOperations {
  signInWithPassword(email: string, password: string): Outcome;
  signUpWithPassword(email: string, password: string, name: string): Outcome;
  /** Signing up again brings another letter, as long as the address isn't confirmed. */
  resendConfirmation(email: string, password: string): Outcome;
  signInWithProvider(provider: Provider): Outcome;
  sendPasswordReset(email: string): Outcome;
  updatePassword(password: string): Outcome;
  /** Redeems the one-time token of an e-mail link: whoever it was sent to is signed in here from then on. */
  signInWithLink(token: EmailLinkToken): Outcome;
}

export interface EmailLinkToken {
  tokenHash: string;
  /** The backend judges it; it may know more of them than its client's list. */
  type: string;
}

interface Surroundings {
  backend(): Promise<Pick<BackendClient, 'auth'> | null>;
  /** Takes a provider's answer on the desktop, where the provider's pages open in the browser. */
  loopback(): AuthBridge | null;
  siteUrl(path: string): string;
  /** False where the browser keeps nothing for this site. */
  keepsSession(): Promise<boolean>;
}

export const AUTH_NOT_CONFIGURED =
  'Sign-in is not available on this deployment yet. Please try again later.';

/** What `signInWithPassword` answers until somebody has opened the link in the letter. */
export const EMAIL_NOT_CONFIRMED = 'Email not confirmed';

/** What `signInWithLink` answers for a link that was used already, or is too old. */
export const LINK_EXPIRED = 'That link has expired.';

const STORAGE_REFUSED =
  'This browser keeps nothing for this site, so nobody can stay signed in here. Allow site data (cookies) for it, then reload the page.';

/** A harbour's network may take a request and never answer it. */
const ANSWER_WAIT_MS = 20_000;
const NO_ANSWER = { name: 'AuthRetryableFetchError' };

export const OFFLINE =
  'This device cannot reach ZAVO right now. Please try again once it is back online.';

export function createAuthOperations({
  backend,
  loopback,
  siteUrl,
  keepsSession,
}: Surroundings): AuthOperations {
  /** Runs one step on the backend; whatever goes wrong becomes a sentence. */
  const attempt = async (
    fallback: string,
    step: (auth: BackendClient['auth']) => Promise<{ error: unknown }>,
    inWords = authErrorSentence,
  ): Outcome => {
    try {
      const client = await backend();
      if (!client) return AUTH_NOT_CONFIGURED;
      const { error } = await withinMs(ANSWER_WAIT_MS, step(client.auth), () => ({
        error: NO_ANSWER,
      }));
      return error ? inWords(error, fallback) : null;
    } catch {
      return `${fallback} ${OFFLINE}`;
    }
  };

  /** Runs the steps of a sign-in, unless it would be lost at once. */
  const enter = async (steps: () => Outcome): Outcome =>
    (await keepsSession()) ? steps() : STORAGE_REFUSED;

  const returnAddress = siteUrl('/auth/callback');

  const withProvider = async (provider: Provider): Outcome => {
    const desktop = loopback();
    const begun = await desktop?.begin();
    if (begun && begun.status !== 'ok') return 'Could not start sign-in on this device.';
    const refused = await attempt('Could not start sign-in.', (auth) =>
      auth.signInWithOAuth({
        provider,
        options: {
          redirectTo: begun?.value ?? returnAddress,
          // Google would otherwise take the account it used last, without asking.
          ...(provider === 'google' ? { queryParams: { prompt: 'select_account' } } : {}),
        },
      }),
    );
    if (refused) void desktop?.cancel();
    if (refused || !desktop) return refused;
    const code = await desktop.awaitCode();
    if (code.status !== 'ok') return code.message;
    return attempt('Could not finish sign-in.', (auth) => auth.exchangeCodeForSession(code.value));
  };

  return {
    signInWithPassword: (email, password) =>
      enter(() =>
        attempt(
          'Could not sign in.',
          (auth) => auth.signInWithPassword({ email, password }),
          (error, fallback) =>
            codeOf(error) === 'email_not_confirmed'
              ? EMAIL_NOT_CONFIRMED
              : authErrorSentence(error, fallback),
        ),
      ),

    resendConfirmation: (email, password) =>
      attempt('Could not send the link.', (auth) =>
        auth.signUp({ email, password, options: { emailRedirectTo: returnAddress } }),
      ),

    signUpWithPassword: (email, password, name) =>
      attempt(
        'Could not create the account.',
        (auth) =>
          auth.signUp({
            email,
            password,
            options: { data: { full_name: name }, emailRedirectTo: returnAddress },
          }),
        (error, fallback) =>
          isSignupDisabled(error)
            ? 'Sign-ups are not open yet. If you have an invite, sign in instead.'
            : authErrorSentence(error, fallback),
      ),

    sendPasswordReset: (email) =>
      attempt('Could not send the reset email.', (auth) =>
        auth.resetPasswordForEmail(email, { redirectTo: siteUrl('/reset-password') }),
      ),

    updatePassword: (password) =>
      attempt('Could not update the password.', (auth) => auth.updateUser({ password })),

    signInWithProvider: (provider) => enter(() => withProvider(provider)),

    signInWithLink: ({ tokenHash, type }) =>
      enter(() =>
        attempt(
          'Could not sign in.',
          (auth) => auth.verifyOtp({ token_hash: tokenHash, type: type as EmailOtpType }),
          (error, fallback) =>
            isRefusedToken(error) ? LINK_EXPIRED : authErrorSentence(error, fallback),
        ),
      ),
  };
}

/** The backend's own message when it has one. A request without an answer has none of use. */
export function authErrorSentence(error: unknown, fallback: string): string {
  const { message } = membersOf(error);
  if (isUnanswered(error)) return `${fallback} ${OFFLINE}`;
  return isFilledText(message) ? message : fallback;
}

export const isUnanswered = (error: unknown): boolean => membersOf(error).name === NO_ANSWER.name;

const codeOf = (error: unknown): unknown => membersOf(error).code;

/** Any refusal but that of somebody who tries too often. */
function isRefusedToken(error: unknown): boolean {
  const { status } = membersOf(error);
  return typeof status === 'number' && status >= 400 && status < 500 && status !== 429;
}

function isSignupDisabled(error: unknown): boolean {
  const { code, status, message } = membersOf(error);
  if (code === 'signup_disabled') return true;
  return status === 422 && typeof message === 'string' && /signups? not allowed/i.test(message);
}
