/** A clock that goes on from where it is when the computer's own is set back. */
export function forwardClock(read: () => number = Date.now): () => number {
  let last = read();
  let setBack = 0;
  return () => {
    const now = read() + setBack;
    setBack += Math.max(0, last - now);
    last = Math.max(last, now);
    return last;
  };
}
