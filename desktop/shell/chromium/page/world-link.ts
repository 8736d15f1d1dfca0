/**
 * Calls between the bridge script and the page. The two live in worlds that share the document but no
 * object; what passes here is copied by the browser, and functions and promises become numbers that
 * stand for them. All the page can do with its end is call what was offered to it.
 */

import { failureMessage } from '../../../../src/lib/failure-message.ts';
import { type Waiting, waiting } from '../../waiting.ts';

/**
 * The form in which a value crosses. A function or promise goes as a number given by the side that
 * owns it; a group keeps its members' names and may hold further groups.
 */
type Carried =
  | { as: 'data'; value: unknown }
  | { as: 'function' | 'promise'; id: number }
  | { as: 'group'; members: Record<string, Carried> }
  | { as: 'uncopyable' };

/**
 * `call` is the caller's own number and comes back in the reply. `target` and `promise` are
 * numbers of the side that holds the function or promise.
 */
type Message =
  | { kind: 'offer'; name: string; what: Carried }
  | { kind: 'call'; call: number; target: number; values: Carried[] }
  | { kind: 'returned' | 'threw'; call: number; what: Carried }
  | { kind: 'kept' | 'broken'; promise: number; what: Carried }
  | { kind: 'dropped'; target: number };

/** Stands for an argument that could not be copied; nothing further on accepts it. */
export const UNCOPYABLE = Symbol('a value that cannot be copied');

/**
 * Both ends use this same class on one event target, each listening under its own name and sending
 * under the other's. Events are dispatched synchronously, so a call has its reply before the
 * dispatch returns.
 */
export class WorldLink {
  readonly #wire: EventTarget;
  readonly #there: string;
  /**
   * Taken once at the start, so a later replacement of the global has no effect here.
   */
  readonly #CustomEvent = CustomEvent;
  /**
   * Functions of this side that the other may call. They are held here until the other side says
   * that it dropped them.
   */
  readonly #functions = new Map<number, (...values: unknown[]) => unknown>();
  /**
   * Promises of the other side, waiting here for their outcome.
   */
  readonly #promises = new Map<number, Waiting<unknown>>();
  readonly #replies = new Map<number, Message>();
  readonly #unused = new FinalizationRegistry((target: number) =>
    this.#post({ kind: 'dropped', target }),
  );
  /**
   * One count for calls, functions and promises, so no two of them on this side share a number.
   */
  #count = 0;

  constructor(
    wire: EventTarget,
    side: 'page' | 'bridge',
    offered: (name: string, what: unknown) => void = () => {},
  ) {
    this.#wire = wire;
    this.#there = side === 'page' ? 'bridge' : 'page';
    wire.addEventListener(side, (event) => {
      const message = (event as CustomEvent<Message | null>).detail;
      // Without a copy there is no detail; the event then stays uncancelled, which the sender
      // reads as a failure.
      if (!message) return;
      // Tells the sender that the message could be copied.
      event.preventDefault();
      if (message.kind === 'offer') offered(message.name, this.#open(message.what));
      else this.#receive(message);
    });
  }

  /** Gives the other side a group of values and functions under a name. */
  offer(name: string, api: object): void {
    this.#post({ kind: 'offer', name, what: this.#group(api) });
  }

  #receive(message: Exclude<Message, { kind: 'offer' }>): void {
    switch (message.kind) {
      case 'call':
        this.#answer(message.call, message.target, message.values);
        return;
      case 'returned':
      case 'threw':
        // Runs while `#call` is still inside its dispatch, and leaves the reply for it to pick up.
        this.#replies.set(message.call, message);
        return;
      case 'kept':
      case 'broken': {
        const pending = this.#promises.get(message.promise);
        this.#promises.delete(message.promise);
        if (message.kind === 'kept') pending?.resolve(this.#open(message.what));
        else pending?.reject(new Error(String(this.#open(message.what))));
        return;
      }
      case 'dropped':
        this.#functions.delete(message.target);
    }
  }

  #answer(call: number, target: number, values: Carried[]): void {
    try {
      const made = this.#functions.get(target);
      if (!made) throw new Error('this function is gone');
      const what = this.#carry(made(...values.map((value) => this.#open(value))));
      // A result that can't be copied turns into an error for the caller, who would otherwise find
      // no reply.
      if (!this.#post({ kind: 'returned', call, what })) throw new Error('the answer has no copy');
    } catch (error) {
      this.#post({ kind: 'threw', call, what: { as: 'data', value: failureMessage(error) } });
    }
  }

  #call(target: number, given: unknown[]): unknown {
    const call = ++this.#count;
    const values = given.map((value) => this.#carry(value));
    if (!this.#post({ kind: 'call', call, target, values })) {
      // The first attempt didn't arrive, so the function has not run yet. Each argument is tried
      // alone: of "a" and a DOM element, "a" goes through and the element arrives as `UNCOPYABLE`.
      const copyable = values.map((value) =>
        hasCopy(value) ? value : { as: 'uncopyable' as const },
      );
      this.#post({ kind: 'call', call, target, values: copyable });
    }
    // Looked up by number, because the function called may have called back into this side before
    // it returned.
    const reply = this.#replies.get(call);
    this.#replies.delete(call);
    if (reply?.kind === 'returned') return this.#open(reply.what);
    throw new Error(reply?.kind === 'threw' ? String(this.#open(reply.what)) : 'no answer');
  }

  /**
   * Looks at the value itself, not inside it: a function within an array or a plain object is left
   * in the data, and the copy fails.
   */
  #carry(value: unknown): Carried {
    if (typeof value === 'function') {
      const id = ++this.#count;
      this.#functions.set(id, value as (...values: unknown[]) => unknown);
      return { as: 'function', id };
    }
    if (value instanceof Promise) {
      const id = ++this.#count;
      const settle = (kind: 'kept' | 'broken', what: Carried) =>
        this.#post({ kind, promise: id, what }) ||
        this.#post({ kind: 'broken', promise: id, what: { as: 'data', value: 'no copy' } });
      // These callbacks run after the current code has finished, so the number reaches the other
      // side before the outcome does.
      value.then(
        (result) => settle('kept', this.#carry(result)),
        (error) => settle('broken', { as: 'data', value: failureMessage(error) }),
      );
      return { as: 'promise', id };
    }
    return { as: 'data', value };
  }

  #group(api: object): Carried {
    const members = Object.entries(api).map(([name, member]): [string, Carried] => [
      name,
      typeof member === 'object' && member !== null && !Array.isArray(member)
        ? this.#group(member)
        : this.#carry(member),
    ]);
    return { as: 'group', members: Object.fromEntries(members) };
  }

  #open(what: Carried): unknown {
    switch (what.as) {
      case 'data':
        return what.value;
      case 'uncopyable':
        return UNCOPYABLE;
      case 'group':
        // Frozen at each level, since nested groups are opened by the same method.
        return Object.freeze(
          Object.fromEntries(
            Object.entries(what.members).map(([name, member]) => [name, this.#open(member)]),
          ),
        );
      case 'promise': {
        const pending = waiting<unknown>();
        this.#promises.set(what.id, pending);
        return pending.promise;
      }
      case 'function': {
        const { id } = what;
        const remote = (...values: unknown[]) => this.#call(id, values);
        // Holds just the number; a reference to `remote` would keep it from ever being collected.
        this.#unused.register(remote, id);
        return remote;
      }
    }
  }

  /** False when the message could not be copied. */
  #post(message: Message): boolean {
    // Has to be cancelable, or the receiver's `preventDefault` would do nothing and each message
    // would count as failed.
    const event = new this.#CustomEvent(this.#there, { detail: message, cancelable: true });
    return !this.#wire.dispatchEvent(event);
  }
}

/**
 * Makes a full copy and throws it away, which is why `#call` asks only after a message has failed.
 */
function hasCopy(value: unknown): boolean {
  try {
    structuredClone(value);
    return true;
  } catch {
    return false;
  }
}
