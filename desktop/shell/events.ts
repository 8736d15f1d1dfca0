/** Something that reports what happens to it. Every listener is ended by the function it got back. */
export interface Source<Events> {
  on<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): () => void;
  /** Hears the event once; the returned function ends the wait. */
  once<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): () => void;
}

/** The sending half of a `Source`. A listener that throws is reported and stops nobody else. */
export class Emitter<Events> implements Source<Events> {
  readonly #listeners = new Map<keyof Events, Set<(event: never) => void>>();

  on<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): () => void {
    // A wrapper of its own for each call, so that one function can listen twice.
    const entry = (event: Events[Name]) => listener(event);
    const entries = this.#listeners.get(name) ?? new Set();
    entries.add(entry);
    this.#listeners.set(name, entries);
    return () => entries.delete(entry);
  }

  once<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): () => void {
    const end = this.on(name, (event) => {
      end();
      listener(event);
    });
    return end;
  }

  /** Answers whether anybody listens. */
  emit<Name extends keyof Events>(name: Name, event: Events[Name]): boolean {
    const listeners = [...(this.#listeners.get(name) ?? [])];
    for (const listener of listeners) {
      try {
        (listener as (event: Events[Name]) => void)(event);
      } catch (error) {
        // Reported like any other failure nobody caught, after the others have heard the event.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
    return listeners.length > 0;
  }
}
