import { ChromiumShell } from './chromium/chromium-shell.ts';
import type { Shell, ShellOptions } from './shell.ts';

/** The shell of this machine. Nothing is shown before `application.whenReady()`. */
export function openShell(options: ShellOptions): Shell {
  return new ChromiumShell(options);
}
