import type { ProcessEnd } from '../../shell/shell.ts';

const RENDERER_RECOVERY = {
  /** Automatic reloads within the window; then an explanation is shown. */
  maxReloads: 3,
  windowMs: 600_000,
  delaysMs: [1000, 5000, 15_000],
};

export type RecoveryStep =
  | { kind: 'ignore'; why: string }
  /** `attempt`: 0 for a reload that the reader asked for. */
  | { kind: 'reload'; attempt: number; afterMs: number }
  | { kind: 'explain'; why: string };

/** What to do with a chart page that has ended: load it again, but not for ever. */
export class RendererRecovery {
  #reloads: number[] = [];
  #explainedAt: number | null = null;

  /** `reason`: how the page's process ended, or "page-error" when the page said that it failed. */
  decide(
    reason: ProcessEnd['reason'],
    now: number,
    context: { quitting: boolean; readerAsked: boolean },
  ): RecoveryStep {
    const { maxReloads, windowMs, delaysMs } = RENDERER_RECOVERY;
    if (context.quitting) return { kind: 'ignore', why: 'the app is quitting' };
    if (context.readerAsked) return { kind: 'reload', attempt: 0, afterMs: 0 };
    if (reason === 'clean-exit') return { kind: 'ignore', why: 'the page ended normally' };
    if (reason === 'integrity-failure')
      return this.#explain('the system refused to start the page', now);
    this.#reloads = this.#reloads.filter((at) => now - at < windowMs);
    const { length } = this.#reloads;
    if (length >= maxReloads) {
      const minutes = Math.round(windowMs / 60_000);
      return this.#explain(`${length} automatic reloads in the last ${minutes} minutes`, now);
    }
    this.#reloads.push(now);
    return { kind: 'reload', attempt: length + 1, afterMs: delaysMs[length] ?? delaysMs.at(-1)! };
  }

  /** The reader went on by hand: what was before doesn't count any more. */
  readerReloaded(): void {
    this.#reloads = [];
    this.#explainedAt = null;
  }

  #explain(why: string, now: number): RecoveryStep {
    const { windowMs } = RENDERER_RECOVERY;
    if (this.#explainedAt !== null && now - this.#explainedAt < windowMs)
      return { kind: 'ignore', why: `already explained — not reloading again (${why})` };
    this.#explainedAt = now;
    return { kind: 'explain', why };
  }
}

export function describeStep(step: RecoveryStep): string {
  switch (step.kind) {
    case 'ignore':
      return `not reloading: ${step.why}`;
    case 'reload':
      return step.attempt === 0
        ? 'reloading, as the reader asked'
        : `reload ${step.attempt} in ${step.afterMs / 1000} s`;
    case 'explain':
      return `stopped reloading (${step.why}) — showing the explanation`;
  }
}
