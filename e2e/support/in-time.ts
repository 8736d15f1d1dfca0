/** Fails with what is missing: a trial that waits for ever only says that its time is over. */
export async function inTime<Value>(
  awaited: Promise<Value>,
  missing: () => string,
  longestMs = 60_000,
): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, reject) => {
    const tell = () => reject(new Error(`in ${longestMs / 1000} s there was ${missing()}`));
    timer = setTimeout(tell, longestMs);
  });
  return Promise.race([awaited, silence]).finally(() => clearTimeout(timer));
}
