import { membersOf } from '../../../lib/unknown-values.ts';
import { createValueStore } from '../../../lib/value-store.ts';
import { holdSteps } from '../../addresses/step-back.ts';

type Step = () => void;

/** The step out of the chart that waits for an answer, and what it ended when it was asked about. */
const waiting = createValueStore<{ step: Step; losses: readonly string[] } | null>(null);
const NOTHING = (): readonly string[] => [];
let lossesNow = NOTHING;

/** Every way from the chart to another page leads through here: it is asked first when it would end something. */
export function leaveChart(step: Step): void {
  const losses = lossesNow();
  if (losses.length > 0) waiting.set({ step, losses });
  else step();
}

let afterwards: Step | null = null;

/** Puts a step that takes the chart away off until it is left anyway; false when nothing stands there. */
export function putOff(step: Step): boolean {
  if (lossesNow().length === 0) return false;
  afterwards = step;
  return true;
}

export const stepAsked = { get: waiting.get, subscribe: waiting.subscribe };

export function answerStep(leaves: boolean): void {
  const asked = waiting.get();
  waiting.set(null);
  if (leaves) asked?.step();
}

/**
 * Holds the chart while something stands that ends with it, also against links and the browser's Back.
 * Closing the window and loading it anew aren't held: they may be the application's own.
 */
export function holdChart(
  losses: () => readonly string[],
  goToPage: (path: string) => void,
): () => void {
  lossesNow = losses;
  const holds = () => losses().length > 0;
  const onClick = (event: MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest('a');
    if (!link || !isPlain(event, link) || !holds() || isChart(link)) return;
    event.preventDefault();
    event.stopPropagation();
    const { pathname, search, hash } = link;
    goToPage(pathname + search + hash);
  };
  const onPop = (event: PopStateEvent) => {
    if (isChart(location) || !holds()) return;
    event.stopImmediatePropagation();
    // The router hasn't heard of the step. The chart stands on top of the page that was asked for.
    const idx = Number(event.state?.idx ?? 0) + 1;
    history.pushState({ ...membersOf(here.state), idx }, '', here.href);
    leaveChart(() => {
      letStep();
      history.back();
    });
  };
  document.addEventListener('click', onClick, true);
  const letStep = holdSteps(onPop);
  return () => {
    lossesNow = NOTHING;
    waiting.set(null);
    document.removeEventListener('click', onClick, true);
    letStep();
    queueMicrotask(() => {
      // The chart may hold itself anew at once.
      if (lossesNow !== NOTHING) return;
      afterwards?.();
      afterwards = null;
    });
  };
}

/** The chart's own address, which the browser has left when it tells of a step back. */
let here = { href: '', state: null as unknown };
export const noteAddress = (): void => {
  here = { href: location.href, state: history.state };
};

const isChart = ({ pathname }: { pathname: string }) => pathname === '/app/chart';

const isPlain = (event: MouseEvent, link: HTMLAnchorElement): boolean =>
  link.origin === location.origin &&
  !link.target &&
  !link.hasAttribute('download') &&
  event.button === 0 &&
  !(event.metaKey || event.ctrlKey || event.shiftKey || event.altKey);
