import { useEffect, useRef, useState } from 'react';
import { isPageHidden, onPageVisibilityChange } from '../../device/page-hidden.ts';
import {
  hide,
  judge,
  LOAD_WATCHDOG_TUNING,
  type LoadVerdict,
  type LoadWatchState,
  noteError,
  noteProgress,
  show,
  startWatch,
  tick,
  WORKING,
} from './load-watch.ts';

type Step = (state: LoadWatchState, at: number) => LoadWatchState;

/** Watches one wait; every other `progressKey` counts as progress. */
export function useLoadWatchdog(progressKey: unknown): LoadVerdict {
  const [verdict, setVerdict] = useState(WORKING);
  const apply = useRef<((step: Step) => void) | null>(null);

  useEffect(() => {
    const paint = createPaintProbe();
    // Some hosts report a window as hidden that still draws.
    const isHidden = (drew: boolean) => isPageHidden() && !drew;
    let state = startWatch(performance.now(), isPageHidden());
    const take = (step: Step) => {
      const at = performance.now();
      state = step(state, at);
      const next = judge(state, at);
      setVerdict((kept) => (isSame(kept, next) ? kept : next));
    };
    const seen = (drew: boolean): Step => (isHidden(drew) ? hide : show);
    apply.current = take;
    paint.ping();
    const timer = setInterval(() => {
      const drew = paint.drewSinceLastAsk();
      paint.ping();
      take((now, at) => tick(seen(drew)(now, at), at));
    }, LOAD_WATCHDOG_TUNING.tickMs);
    const onVisibility = () => take(seen(!isPageHidden()));
    const onError = ({ message }: ErrorEvent) =>
      take((now, at) => noteError(now, message || 'Uncaught error', at));
    const onRejection = ({ reason }: PromiseRejectionEvent) =>
      take((now, at) => noteError(now, reasonText(reason), at));
    const endSight = onPageVisibilityChange(onVisibility);
    window.addEventListener('error', onError);
    window.addEventListener('unhandledrejection', onRejection);
    return () => {
      apply.current = null;
      clearInterval(timer);
      paint.stop();
      endSight();
      window.removeEventListener('error', onError);
      window.removeEventListener('unhandledrejection', onRejection);
    };
  }, []);

  const lastKey = useRef(progressKey);
  useEffect(() => {
    if (lastKey.current === progressKey) return;
    lastKey.current = progressKey;
    apply.current?.(noteProgress);
  }, [progressKey]);
  return verdict;
}

function createPaintProbe() {
  let frame: number | null = null;
  let drew = !isPageHidden();
  return {
    ping() {
      frame ??= requestAnimationFrame(() => {
        frame = null;
        drew = true;
      });
    },
    drewSinceLastAsk() {
      const answer = drew;
      drew = false;
      return answer;
    },
    stop() {
      if (frame !== null) cancelAnimationFrame(frame);
    },
  };
}

function reasonText(reason: unknown): string {
  const text = reason instanceof Error ? reason.message : reason;
  return typeof text === 'string' && text !== '' ? text : 'Unhandled rejection';
}

const isSame = (a: LoadVerdict, b: LoadVerdict) =>
  a.verdict === b.verdict && a.cause === b.cause && a.error === b.error;
