import { counted } from '../../src/lib/counted.ts';

const MS_APART = 15_000;
/** What is done within a minute needs no word. */
const SHORT_MS = 60_000;

/** Tells now and then how far long work is: "120 of 400 cells, about 6 minutes left". */
export function progressOf(
  what: string,
  log: (line: string) => void,
  now: () => number = Date.now,
): (done: number, all: number) => void {
  const begun = now();
  let said = begun;
  return (done, all) => {
    const left = ((now() - begun) * (all - done)) / done;
    if (now() - said < MS_APART || left < SHORT_MS) return;
    said = now();
    const [count, of] = [done, all].map((number) => number.toLocaleString('en-US'));
    log(`${count} of ${of} ${what}, about ${counted(Math.ceil(left / 60_000), 'minute')} left`);
  };
}
