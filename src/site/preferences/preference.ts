import type { TextForm } from './text-forms.ts';

/** One choice of the user that outlives the page. */
export interface Preference<Value> {
  /** The key under which it is stored. */
  readonly key: string;
  readonly form: TextForm<Value>;
  /** What counts while nothing, or nothing readable, is stored. */
  readonly fallback: Value;
  /** An account's preference is kept on the device too, and may follow the account to others. */
  readonly owner: 'device' | 'account' | 'tab';
  /** Raised on the window after every write, with {key} as its detail. */
  readonly event: string;
  /** Where earlier versions kept it: read while nothing is stored under the key. */
  readonly earlier?: { readonly key: string; readonly translate: (text: string) => string | null };
}

export interface AccountPreference<Value> extends Preference<Value> {
  readonly owner: 'account';
}
