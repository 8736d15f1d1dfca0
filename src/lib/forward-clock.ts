/** A clock that goes on when the computer's own is set back. `ticks` are never set at all. */
export function forwardClock(
  read: () => number = Date.now,
  ticks = () => performance.now(),
): () => number {
  let setBack = 0;
  let last = { time: read(), ticks: ticks() };
  return () => {
    const [time, ticked] = [read() + setBack, ticks()];
    const isSetBack = time < last.time;
    // What has passed since is told by the ticks, which stand still while the computer sleeps.
    const now = isSetBack ? last.time + Math.round(ticked - last.ticks) : time;
    setBack += now - time;
    last = { time: now, ticks: ticked };
    return now;
  };
}
