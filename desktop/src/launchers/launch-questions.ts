/** A launch asks its user one question of its own accord; the others wait for the next launch. */
export class LaunchQuestions {
  #holder: string | null = null;

  get holder(): string | null {
    return this.#holder;
  }

  claim(question: string): boolean {
    this.#holder ??= question;
    return this.#holder === question;
  }
}
