import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { AWAKE_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { Power } from '../../shell/shell.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';

/** A machine that nobody touches may sleep at once when let: a GPS that loses its fix comes back within this. */
const AWAKE_MS = 600_000;

/** A computer that falls asleep under way warns of nobody. */
export function awakeHandlers(power: Pick<Power, 'keepAwake'>): HandlersOf<typeof AWAKE_CHANNELS> {
  let sleepAgain: (() => void) | null = null;
  let end: NodeJS.Timeout | undefined;
  return {
    [AWAKE_CHANNELS.watch]: () => {
      sleepAgain ??= power.keepAwake('The boat is under way');
      clearTimeout(end);
      end = setTimeout(() => {
        sleepAgain?.();
        sleepAgain = null;
      }, AWAKE_MS).unref();
      return ok(null);
    },
  };
}
