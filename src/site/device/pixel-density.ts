/** Calls when a pixel of the page takes more or fewer of the screen, as on another display; returns the end. */
export function onPixelDensityChange(listener: () => void): () => void {
  const ended = new AbortController();
  const watch = () => {
    const density = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    const change = () => {
      watch();
      listener();
    };
    density.addEventListener('change', change, { once: true, signal: ended.signal });
  };
  watch();
  return () => ended.abort();
}
