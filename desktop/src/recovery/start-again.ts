import type { Application } from '../../shell/shell.ts';
import { relaunchOptions } from './gpu-watch.ts';

/** Ends the application and starts it anew, with its switches. `why` is for the log. */
export function startAgain(application: Application, why: string): void {
  const options = relaunchOptions(
    application.packaged,
    application.arguments,
    process.env.APPIMAGE,
  );
  const from = options.program === undefined ? '' : ` (from ${options.program})`;
  console.log(`${why}${from}`);
  application.relaunchAfterEnd(options);
  application.quit();
}
