/** A clock that runs so far behind the ticks was set back; less is how the two are read. */
const SET_BACK_MS = 1000;

/** A clock that goes on when the computer's own is set back. `ticks` are never set at all. */
export function forwardClock(
  read: () => number = Date.now,
  ticks = () => performance.now(),
): () => number {
  let setBack = 0;
  let last = { time: read(), ticks: ticks() };
  return () => {
    const [time, ticked] = [read() + setBack, ticks()];
    // What has passed at least: the ticks stand still while the computer sleeps.
    const least = last.time + Math.round(ticked - last.ticks);
    const isSetBack = time < last.time || time < least - SET_BACK_MS;
    const now = isSetBack ? least : time;
    setBack += now - time;
    last = { time: now, ticks: ticked };
    return now;
  };
}
