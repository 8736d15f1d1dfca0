/** What a device holds, as words and figures that can be told apart. */
export interface Content {
  /** Of marks and routes, both versions stay when two devices didn't know of each other. */
  records: ReadonlyMap<string, readonly string[]>;
  /** Each member of a boat, and each setting, has one value. */
  boats: ReadonlyMap<string, readonly string[]>;
  settings: readonly string[];
}

/** What the user has typed anywhere, and what of it was replaced or removed by somebody who saw it. */
export class OwnerTruth {
  /** What happened, for whoever looks into a fault. */
  readonly story: string[] = [];
  readonly #typed = new Set<string>();
  readonly #given = new Set<string>();
  /** Of what was edited, though these words of it stayed as they were. */
  readonly #meant = new Set<string>();
  readonly #launched = new Set<string>();
  readonly #scrapped = new Map<string, readonly string[]>();
  #count = 0;
  #sizes = 0;

  tell(line: string): void {
    this.story.push(line);
  }

  /** A text that nothing else says. */
  text(): string {
    this.#count += 1;
    return `t${this.#count}.`;
  }

  /** A length that nothing else has, within what any part of a boat may measure. */
  length(): number {
    this.#count += 1;
    return 1 + this.#count / 10_000;
  }

  /** A size that nobody has chosen yet, while there is one; 100 is what every device begins with. */
  percent(): number {
    this.#sizes += 1;
    return 50 + this.#sizes + (this.#sizes < 50 ? 0 : 1);
  }

  /** What a mark or a route says now, and what it said before. */
  write(now: readonly string[], before: readonly (string | null)[] = []): void {
    this.tell(`  writes ${now} in place of ${before}`);
    for (const each of now) this.#typed.add(each);
    this.remove(before);
  }

  /** Whoever edits something wants it to be there. */
  mean(...seen: readonly (string | null)[]): void {
    for (const each of seen) if (each !== null) this.#meant.add(each);
  }

  remove(seen: readonly (string | null)[]): void {
    this.tell(`  gives up ${seen}`);
    for (const each of seen) if (each !== null) this.#given.add(each);
  }

  /** One value in place of another; chosen once more, it counts again. */
  choose(value: string, instead: string): void {
    if (value === instead) return;
    this.tell(`  chooses ${value} in place of ${instead}`);
    this.#given.add(instead);
    this.#given.delete(value);
  }

  launch(boatId: string): void {
    this.#launched.add(boatId);
  }

  scrap(boatId: string, seen: readonly string[]): void {
    this.#scrapped.set(boatId, [...(this.#scrapped.get(boatId) ?? []), ...seen]);
  }

  /** Whatever is wrong with what a device holds once all have exchanged everything. */
  faults({ records, boats, settings }: Content): string[] {
    const told = new Set([...records.values()].flat());
    const isGiven = (each: string) => this.#given.has(each);
    const missing = [...this.#typed].filter((each) => !isGiven(each) && !told.has(each));
    const back = [...records].filter(([, texts]) =>
      texts.every((each) => isGiven(each) && !this.#meant.has(each)),
    );
    // An edit that was removed with its boat may leave her as she was before, where she outlives that.
    const kept = [...boats].flatMap(([id, values]) => (this.#scrapped.has(id) ? [] : values));
    const older = [...kept, ...settings].filter(isGiven);
    const raised = [...boats].filter(([id, values]) => {
      const seen = this.#scrapped.get(id);
      return seen && values.every((value) => seen.includes(value));
    });
    const lost = [...this.#launched].filter((id) => !boats.has(id) && !this.#scrapped.has(id));
    return [
      ...missing.map((each) => `missing: ${each}`),
      ...back.map(([id, texts]) => `removed and back: ${id} ${texts}`),
      ...older.map((each) => `older: ${each}`),
      ...raised.map(([id, values]) => `removed boat is back: ${id} ${values}`),
      ...lost.map((id) => `missing boat: ${id}`),
    ];
  }
}
