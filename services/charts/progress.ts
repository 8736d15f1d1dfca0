import { counted } from '../../src/lib/counted.ts';

const MS_APART = 15_000;
/** What takes no longer needs no word, and what is left can't be told before. */
const FIRST_MS = 60_000;

/** Tells now and then how far long work is: "120 of 400 cells, about 6 minutes left". */
export function progressOf(
  what: string,
  log: (line: string) => void,
  now: () => number = Date.now,
): (done: number, all: number) => void {
  const begun = now();
  let next = begun + FIRST_MS;
  return (done, all) => {
    if (now() < next) return;
    next = now() + MS_APART;
    const left = ((now() - begun) * (all - done)) / done;
    const [count, of] = [done, all].map((number) => number.toLocaleString('en-US'));
    log(`${count} of ${of} ${what}, about ${counted(Math.ceil(left / 60_000), 'minute')} left`);
  };
}
