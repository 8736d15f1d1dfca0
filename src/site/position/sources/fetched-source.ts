import type { PositionSource } from '../../../instruments/position-fix/position-state.ts';

const RETRY_MS = 5_000;

/** A source whose code comes when it is started: most charts have their position from the browser. */
export function fetchedSource(fetchSource: () => Promise<PositionSource>): PositionSource {
  let end = () => {};
  return {
    start(listener) {
      let isOver = false;
      let running: PositionSource | null = null;
      let retry: ReturnType<typeof setTimeout> | undefined;
      const run = async () => {
        const source = await fetchSource().catch(() => null);
        if (isOver) return;
        if (source) {
          running = source;
          source.start(listener);
        } else {
          listener({ kind: 'waiting' });
          retry = setTimeout(run, RETRY_MS);
        }
      };
      end = () => {
        isOver = true;
        clearTimeout(retry);
        running?.stop();
      };
      void run();
    },
    stop: () => end(),
  };
}
