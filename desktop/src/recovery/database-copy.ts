/*
 * Connects the page's database messages with the session's copy of the records. Without a copy the
 * optional calls do nothing: keeping and forgetting still succeed, and taking back answers false.
 */
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { DATABASE_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Shell } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';
import { startAgain } from './start-again.ts';

/** Lets the chart page, which alone can tell whether its records are there, decide on the copy of them. */
export function databaseHandlers({
  application,
  session,
}: Pick<Shell, 'application' | 'session'>): HandlersOf<typeof DATABASE_CHANNELS> {
  return {
    [DATABASE_CHANNELS.opened]: async () => {
      await session.databaseCopy?.keep();
      return ok(null);
    },
    [DATABASE_CHANNELS.takeBack]: async () => {
      // Has to finish before the restart below. A false answer is still a successful reply: it
      // tells the page that there was nothing to take back.
      if (!(await session.databaseCopy?.takeBack())) {
        console.error('[records] the page has lost its records, and there is no copy of them');
        return ok(false);
      }
      startAgain(application, '[records] the page has lost its records: starting with their copy');
      return ok(true);
    },
    [DATABASE_CHANNELS.takenBackFrom]: () => ok(session.databaseCopy?.takenBackFrom ?? null),
    [DATABASE_CHANNELS.forget]: async () => {
      await session.databaseCopy?.forget();
      return ok(null);
    },
  };
}
