const COMMAND_TIMEOUT_MS = 5000;

/** How the chart took what a phone asked of it. */
export type CommandOutcome = 'done' | 'refused' | 'unavailable';

/** What is sent to the chart page, which answers it by its id. */
export interface ChartCommand<Command> {
  id: string;
  command: Command;
}

export type CommandSender<Command> = (command: ChartCommand<Command>) => void;

/** Hands the wishes of phones to the chart page, and their answers back. */
export class ChartCommands<Command> {
  readonly #prefix: string;
  readonly #pending = new Map<string, (outcome: CommandOutcome) => void>();
  #sender: CommandSender<Command> | null = null;
  #count = 0;

  constructor(prefix: string) {
    this.#prefix = prefix;
  }

  /** `isRestoring`: the chart page was loaded anew, and hasn't said yet where it stands. */
  send(command: Command, isRestoring: boolean): Promise<CommandOutcome> {
    const sender = this.#sender;
    if (isRestoring || !sender) return Promise.resolve('unavailable');
    this.#count += 1;
    const id = `${this.#prefix}${this.#count}`;
    return new Promise((resolve) => {
      const settle = (outcome: CommandOutcome) => {
        this.#pending.delete(id);
        clearTimeout(timer);
        resolve(outcome);
      };
      const timer = setTimeout(() => settle('unavailable'), COMMAND_TIMEOUT_MS);
      this.#pending.set(id, settle);
      try {
        sender({ id, command });
      } catch {
        settle('unavailable');
      }
    });
  }

  answer(id: unknown, reply: unknown): void {
    const isDone = reply instanceof Object && 'ok' in reply && reply.ok === true;
    if (typeof id === 'string') this.#pending.get(id)?.(isDone ? 'done' : 'refused');
  }

  /** Null when no chart page listens any more. */
  attach(sender: CommandSender<Command> | null): void {
    this.#sender = sender;
    if (!sender) for (const settle of [...this.#pending.values()]) settle('unavailable');
  }
}
