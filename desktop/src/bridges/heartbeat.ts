import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';

/** The page's scheduler, which can put a task ahead of all others that wait. */
interface UrgentScheduler {
  postTask(
    task: () => void,
    options: { priority: 'user-blocking'; delay: number },
  ): Promise<unknown>;
}

/**
 * Beats as long as the page's script thread answers: a page that is busy but alive still beats, one
 * that is stuck doesn't. False when the page has no scheduler that could tell the two apart.
 */
export function startHeartbeat(send: () => void, scheduler: unknown, periodMs: number): boolean {
  if (!isUrgentScheduler(scheduler)) return false;
  const beat = () => {
    try {
      send();
    } catch {
      // A beat that fails is dropped; the next one may get through.
    }
    try {
      scheduler.postTask(beat, { priority: 'user-blocking', delay: periodMs }).catch(goneMeanwhile);
    } catch {
      // A page that is being torn down takes no more tasks.
    }
  };
  beat();
  return true;
}

function isUrgentScheduler(value: unknown): value is UrgentScheduler {
  return (
    typeof value === 'object' &&
    value !== null &&
    typeof Reflect.get(value, 'postTask') === 'function'
  );
}
