import { randomBytes } from 'node:crypto';
import { err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { AUTH_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { Shell } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';
import { type LoopbackSignIn, openLoopback } from './oauth-loopback.ts';

/** Sign-in with an outside provider: it happens in the user's browser and comes back here. */
export class ProviderSignIn {
  readonly #shell: Shell;
  #live: LoopbackSignIn | null = null;
  #explained = false;

  constructor(shell: Shell) {
    this.#shell = shell;
  }

  get live(): boolean {
    return this.#live !== null;
  }

  get handlers(): HandlersOf<typeof AUTH_CHANNELS> {
    return {
      [AUTH_CHANNELS.begin]: () => this.#begin(),
      [AUTH_CHANNELS.awaitCode]: () => this.#awaitCode(),
      [AUTH_CHANNELS.cancel]: () => {
        this.#cancel();
        return ok(null);
      },
    };
  }

  /** Once per launch, when a page goes to a provider without a way back. */
  explainOAuthIsNotSupported(): void {
    if (this.#explained) return;
    this.#explained = true;
    const box = this.#shell.dialogs.ask(null, {
      type: 'info',
      message: 'Sign in with Apple and Google do not work in the desktop app yet.',
      detail: `Your browser has opened so you can continue there, but the session cannot come back to this window — signing in there will not sign you in here.

Use your email and password in this window instead. If your account was created with Apple or Google, set a password in the browser first with “Forgot?”, then come back.`,
      buttons: ['OK'],
    });
    box.answer.catch((error) => console.error('[auth] no explanation shown:', error));
  }

  async #begin() {
    this.#cancel();
    try {
      // The service sends back nothing of ours but the address itself.
      const opened = await openLoopback(randomBytes(16).toString('hex'));
      // Another page may have begun in the meantime.
      this.#cancel();
      this.#live = opened;
      return ok(opened.redirectUrl);
    } catch (failure) {
      return err('LoopbackError', failureMessage(failure));
    }
  }

  async #awaitCode() {
    const waitedFor = this.#live;
    if (!waitedFor) return err('NoSignInInProgress', 'no sign-in was started');
    try {
      const code = await waitedFor.result;
      this.#comeBack();
      return ok(code);
    } catch (failure) {
      return err('SignInFailed', failureMessage(failure));
    } finally {
      // A newer sign-in may have taken its place.
      if (this.#live === waitedFor) this.#live = null;
    }
  }

  #cancel(): void {
    this.#live?.cancel();
    this.#live = null;
  }

  #comeBack(): void {
    const [window] = this.#shell.windows;
    if (window && !window.destroyed) {
      if (window.minimised) window.restore();
      window.show();
      window.focus();
    }
    this.#shell.application.comeToFront();
  }
}
