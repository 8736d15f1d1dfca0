import {
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { createPortal } from 'react-dom';
import { createValueStore } from '../../../lib/value-store.ts';
import {
  type NightWatchElement,
  nightWatchAttribute,
} from '../../display/night-watch-visibility.ts';
import { usePointerCapabilities } from '../../ui/use-pointer-capabilities.ts';
import { chromeSpace } from '../chrome-space.ts';
import './chrome-controls.css';

type Side = 'leading' | 'trailing';
type Anchor = 'top' | 'bottom';

/** The tip that opened last: with the pointer on one control and the focus on the next, two would overlap. */
const newest = createValueStore<string | null>(null);

const GAP_PX = 8;
/** Long enough to read the longest tip. Then what lies under it is free again. */
const TAPPED_MS = 6000;

/**
 * Says beside a control what it does: on hovering, on keyboard focus, and for a while after a tap where
 * nothing hovers.
 */
export function ChromeTooltip({
  description,
  side,
  anchor,
  nightWatch,
  isDone,
  children,
}: {
  description: string;
  side: Side;
  anchor: Anchor;
  nightWatch?: NightWatchElement;
  /**
   * What the tip advises has been done: it gives the chart free, though its control has the focus. Left
   * out where a press does it.
   */
  isDone?: boolean;
  /** Draws the control, which names the tip as its description. */
  children(tipId: string): ReactNode;
}) {
  const id = useId();
  const { canHover } = usePointerCapabilities();
  const host = useRef<HTMLSpanElement>(null);
  const [layer, setLayer] = useState<HTMLElement | null>(null);
  const [hovered, setHovered] = useState(false);
  const [focus, setFocus] = useState<'keyboard' | 'tap' | null>(null);
  const isWanted =
    !isDone && ((canHover && hovered) || focus === 'keyboard' || (!canHover && focus === 'tap'));
  useLayoutEffect(() => {
    if (isWanted) newest.set(id);
  }, [isWanted, id]);
  const isNewest = useSyncExternalStore(newest.subscribe, () => newest.get() === id);
  const open = isWanted && isNewest;
  const [place, setPlace] = useState({});
  useEffect(() => {
    if (focus !== 'tap') return;
    const timer = setTimeout(() => setFocus(null), TAPPED_MS);
    return () => clearTimeout(timer);
  }, [focus]);

  useLayoutEffect(() => setLayer(host.current && chromeTipLayer(host.current)), []);
  useLayoutEffect(() => {
    if (!layer || !host.current) return;
    const put = () => host.current && setPlace(tipPlace(host.current, layer, side, anchor));
    put();
    if (!open) return;
    window.addEventListener('resize', put);
    return () => window.removeEventListener('resize', put);
  }, [layer, side, anchor, open]);

  const placement = { 'data-tip-side': side, 'data-tip-anchor': anchor };
  const tip = (
    <span role="tooltip" id={id} className="mirl-tip" data-open={open} style={place} {...placement}>
      {description}
    </span>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the control inside it takes part in nothing else
    <span
      ref={host}
      className="mirl-tip-host"
      {...placement}
      {...nightWatchAttribute(nightWatch)}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      // A control that has the focus already gets none by the next tap.
      onPointerDown={({ currentTarget }) => {
        if (isDone === undefined) setHovered(false);
        if (currentTarget.contains(document.activeElement)) setFocus((kept) => kept ?? 'tap');
      }}
      onFocus={({ target }) => setFocus(target.matches(':focus-visible') ? 'keyboard' : 'tap')}
      onBlur={() => setFocus(null)}
    >
      {children(id)}
      {layer ? createPortal(tip, layer) : tip}
    </span>
  );
}

/** The frame's own layer for tips, made when the first one needs it. */
export function chromeTipLayer(element: Element): HTMLElement | null {
  const chrome = element.closest('.mirl-chrome');
  if (!chrome) return null;
  const known = chrome.querySelector<HTMLElement>(':scope > [data-layer="tip"]');
  if (known) return known;
  const layer = document.createElement('div');
  layer.className = 'mirl-chrome-layer';
  layer.dataset.layer = 'tip';
  chrome.append(layer);
  return layer;
}

/** Less room than this beside a control, and its tip stands below it or above it. */
const LEAST_WIDTH_PX = 180;

function tipPlace(host: Element, layer: Element, side: Side, anchor: Anchor) {
  const [at, frame] = [host.getBoundingClientRect(), layer.getBoundingClientRect()];
  const room = (side === 'leading' ? at.left - frame.left : frame.right - at.right) - 2 * GAP_PX;
  if (room < LEAST_WIDTH_PX) {
    const { controlsWidth } = chromeSpace.get();
    return {
      maxWidth: `min(18rem, ${frame.width - controlsWidth - GAP_PX}px)`,
      ...(side === 'leading' ? { left: GAP_PX } : { right: controlsWidth }),
      ...(anchor === 'top'
        ? { top: at.bottom - frame.top + GAP_PX }
        : { bottom: frame.bottom - at.top + GAP_PX }),
    };
  }
  return {
    maxWidth: `min(18rem, ${room}px)`,
    ...(side === 'leading'
      ? { right: frame.right - at.left + GAP_PX }
      : { left: at.right - frame.left + GAP_PX }),
    ...(anchor === 'top' ? { top: at.top - frame.top } : { bottom: frame.bottom - at.bottom }),
  };
}
