/** One line of what a self-check run found. */
export const detail = (label: string, value: string): string => `  ${label.padEnd(17)}${value}`;

/** What a self-check run collects: it goes on after a failure, and tells them all at its end. */
export class Findings {
  readonly #failures: string[] = [];

  say(label: string, value: string): void {
    console.log(detail(label, value));
  }

  fail(...sentences: readonly string[]): void {
    this.#failures.push(...sentences);
  }

  /** The verdict, and the exit code that goes with it. */
  conclude(name: string): number {
    if (this.#failures.length === 0) {
      console.log(`${name} PASSED`);
      return 0;
    }
    const list = this.#failures.map((sentence) => `  - ${sentence}`);
    console.error([`${name} FAILED:`, ...list].join('\n'));
    return 1;
  }
}
