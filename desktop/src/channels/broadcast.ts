import type { OneOrNone, PushChannel, PushValue } from '../../../src/desktop-bridge/channels.ts';
import type { Shell, ShellPage } from '../../shell/shell.ts';

/** One push to a page; a dead page drops it. */
export function pushTo<Channel extends PushChannel>(
  page: Pick<ShellPage, 'push'>,
  channel: Channel,
  ...values: OneOrNone<PushValue<Channel>>
): void {
  page.push(channel, values[0]);
}

/** One push to every window whose page can receive it. */
export function broadcast<Channel extends PushChannel>(
  shell: Pick<Shell, 'windows'>,
  channel: Channel,
  ...values: OneOrNone<PushValue<Channel>>
): void {
  for (const { page } of shell.windows) {
    if (!page.crashed && !page.destroyed) pushTo(page, channel, ...values);
  }
}
