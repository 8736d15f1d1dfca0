/**
 * Cuts a stream of text at its line ends into trimmed lines. The text has one character for each
 * byte. A line that is too long is dropped, and so is a stretch without any line end.
 */
export class LineCutter {
  readonly #maxLineChars: number;
  readonly #maxBufferChars: number;
  #rest = '';
  /** Text was dropped: what comes before the next line end is the tail of it. */
  #isLost = false;
  #overlong = 0;
  #bufferDropped = 0;

  constructor({ maxLineChars, maxBufferChars }: { maxLineChars: number; maxBufferChars: number }) {
    this.#maxLineChars = maxLineChars;
    this.#maxBufferChars = maxBufferChars;
  }

  get counters() {
    return { overlong: this.#overlong, bufferDropped: this.#bufferDropped };
  }

  /** The lines that the text completes. */
  push(chunk: string): string[] {
    const text = this.#rest + chunk;
    const lines: string[] = [];
    let start = 0;
    let feed = find(text, '\n', 0);
    let carriage = find(text, '\r', 0);
    while (feed < text.length || carriage < text.length) {
      const end = Math.min(feed, carriage);
      const line = text.slice(start, end).trim();
      if (this.#isLost) this.#isLost = false;
      else if (line.length > this.#maxLineChars) this.#overlong++;
      else if (line !== '') lines.push(line);
      start = end + 1;
      if (feed < start) feed = find(text, '\n', start);
      if (carriage < start) carriage = find(text, '\r', start);
    }
    this.#rest = text.slice(start);
    if (this.#rest.length > this.#maxBufferChars) {
      this.reset();
      this.#isLost = true;
      this.#bufferDropped++;
    }
    return lines;
  }

  /** Forgets a line in progress; the counters go on. */
  reset(): void {
    this.#rest = '';
    this.#isLost = false;
  }
}

function find(text: string, end: string, from: number): number {
  const at = text.indexOf(end, from);
  return at < 0 ? text.length : at;
}
