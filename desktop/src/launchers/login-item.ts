import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { LoginItemState } from '../menu/app-menu.ts';

/** The state after an attempt, and why it failed if it did. */
export interface ChangeResult<State = LoginItemState> {
  state: State;
  error: string | null;
}

/** Whether the application opens when its user logs in. Nothing here fails. */
export interface LoginItem {
  read(): Promise<LoginItemState>;
  set(on: boolean): Promise<ChangeResult>;
  /** At the start of the application: an entry whose program was moved away finds it again. */
  repair(): Promise<void>;
}

/** What a failure says, or null when there is none. */
export const errorOf = (act: () => Promise<unknown>): Promise<string | null> =>
  act().then(() => null, failureMessage);
