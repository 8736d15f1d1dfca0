const CHANGE_COALESCE_MS = 250;

export interface Timers {
  setTimeout(action: () => void, ms: number): unknown;
  clearTimeout(timer: unknown): void;
}

/** A burst of changes counts as one, told of shortly after its first. */
export function coalesce(listener: () => void, timers: Timers): { poke(): void; cancel(): void } {
  let timer: unknown = null;
  return {
    poke() {
      timer ??= timers.setTimeout(() => {
        timer = null;
        listener();
      }, CHANGE_COALESCE_MS);
    },
    cancel() {
      timers.clearTimeout(timer);
      timer = null;
    },
  };
}
