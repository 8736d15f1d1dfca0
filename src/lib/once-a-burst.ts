/**
 * Acts at once, and for whatever asks again in the same breath only once more, after it: what listens
 * never falls behind events that have queued up.
 */
export function onceABurst(act: () => void): () => void {
  let isResting = false;
  let isDue = false;
  const ask = () => {
    isDue = isResting;
    if (isResting) return;
    isResting = true;
    setTimeout(() => {
      isResting = false;
      if (isDue) ask();
    });
    act();
  };
  return ask;
}
