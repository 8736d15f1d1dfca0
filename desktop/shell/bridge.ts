/**
 * What a bridge script finds around it. The script runs before the page's own, apart from it: it
 * sees the document and `scheduler`, but shares no object with the page. Import from here and from
 * other small modules; everything is bundled into one script.
 */
export interface BridgePort {
  /** The operating system, as Node names it: "linux", "darwin", "win32" … */
  readonly system: string;
  /** The window's `bridgeArguments`. */
  readonly windowArguments: readonly string[];
  /**
   * Gives the page one object under this name on `window`. It may hold plain values, groups and
   * functions. Functions take and give copied plain data, promises of it, and functions (a handler
   * passed in, the function that ends a subscription).
   */
  expose(name: string, api: object): void;
  /** Settles with the handler's answer; fails when nobody handles the channel or the handler fails. */
  request(channel: string, ...values: unknown[]): Promise<unknown>;
  /** Sends a notice, which gets no answer. Throws when a value can't be copied. */
  notify(channel: string, ...values: unknown[]): void;
  /** Hears pushes in the order in which the core sent them; the returned function ends it. */
  listen(channel: string, listener: (payload: unknown) => void): () => void;
}

export const BRIDGE_GLOBAL = 'dudarivaBridgePort';

export const bridge = (globalThis as unknown as Record<string, BridgePort>)[
  BRIDGE_GLOBAL
] as BridgePort;
