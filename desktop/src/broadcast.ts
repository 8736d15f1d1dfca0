import type { Shell } from '../shell/shell.ts';

/** One push to every window whose page can receive it. */
export function broadcast(shell: Pick<Shell, 'windows'>, channel: string, payload?: unknown): void {
  for (const { page } of shell.windows) {
    if (!page.crashed && !page.destroyed) page.push(channel, payload);
  }
}
