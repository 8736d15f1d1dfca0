import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { Position } from '../../lib/geodesy.ts';
import { screenView } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import type { ChromeMetrics } from '../chart-frame/chrome-metrics.ts';
import { chromeSpace } from '../chart-frame/chrome-space.ts';
import { usePressing } from '../chart-frame/pressing-matters.ts';
import { useClearOfCard } from '../own-ship/follow/use-clear-of-card.ts';
import { usePositionReading } from '../position/use-boat-position.ts';
import { useNow } from '../ui/use-now.ts';
import { type CardHeights, type CardRoom, lastResort, PIN, roomForCard } from './card-room.ts';
import styles from './MobCard.module.css';
import { MobCard } from './MobCard.tsx';
import { useManOverboard } from './use-man-overboard.ts';

/** Has the card stand aside when it would hide the boat or the person that she is steered to. */
export function MobCardPlace() {
  const { map } = useChartScreen();
  const { mark } = useManOverboard();
  usePressing(mark !== null);
  const { sample } = usePositionReading();
  const chrome = useSyncExternalStore(chromeSpace.subscribe, chromeSpace.get);
  const ground = useRef<HTMLDivElement>(null);
  const plate = useRef<HTMLDivElement>(null);
  const room = useRef<CardRoom | null>(null);
  const [heights] = useState(createCardMeasure);
  const pin = mark?.kind === 'positioned' ? mark : null;
  useClearOfCard(plate, pin?.latitude, pin?.longitude, PIN);
  // The chart moves under the card, and its text changes.
  useNow(1000);
  useLayoutEffect(() => {
    if (!ground.current || !plate.current) return;
    const { offsetLeft, clientWidth: width, clientHeight: height, offsetParent } = ground.current;
    const view = map && screenView(map);
    const onGround = (place: Position | null) => {
      const at = place && view?.point(place);
      return at ? { x: at.x - offsetLeft, y: at.y } : null;
    };
    const { topChromeHeight: top, bottomChromeHeight: bottom, railWidth, railHeight } = chrome;
    const { controlsWidth: controls } = chrome;
    const railFoot = chrome.isLow ? chrome.footerHeight : bottom;
    const around = { width, height, controls, top, bottom, railWidth, railHeight, railFoot };
    const shown = {
      boat: onGround(sample),
      pin: onGround(pin),
    };
    const heightsAt = (at: number) => heights(plate.current!, at, chrome);
    // Beside an open panel there may be too little room: then the card lies over it.
    const whole = { ...around, width: (offsetParent?.clientWidth ?? width) - offsetLeft };
    room.current =
      roomForCard(around, shown, heightsAt, room.current) ??
      roomForCard(whole, shown, heightsAt, room.current) ??
      lastResort(whole, heightsAt);
    const { left, top: from, width: wide, height: high } = room.current;
    Object.assign(plate.current.style, {
      width: `${wide}px`,
      translate: `${left}px ${from}px`,
      height: `${Math.min(high, heightsAt(wide).whole)}px`,
    });
    plate.current.style.height = `${shownHeight(plate.current)}px`;
  });
  return (
    <div ref={ground} className={styles.ground}>
      <div ref={plate} className={styles.plate}>
        <MobCard />
      </div>
    </div>
  );
}

/**
 * How high a card is at a width. It is looked up as long as nothing but figures has changed: measuring
 * would take the notes from under the finger that scrolls them. On a phone that is turned, the same card
 * has other heights.
 */
function createCardMeasure() {
  const heights = new Map<number, CardHeights>();
  let text = '';
  let frame: ChromeMetrics | null = null;
  return (plate: HTMLElement, width: number, chrome: ChromeMetrics): CardHeights => {
    const words = plate.textContent.replace(/\d/g, '');
    if (words !== text || chrome !== frame) heights.clear();
    text = words;
    frame = chrome;
    const known = heights.get(width);
    if (known) return known;
    Object.assign(plate.style, { width: `${width}px`, height: 'auto' });
    plate.dataset.measured = '';
    const { top, height: whole } = plate.getBoundingClientRect();
    const downTo = (line: Element | null | undefined) =>
      Math.ceil(line ? line.getBoundingClientRect().bottom - top + edgeOf(plate) : whole);
    const measured = {
      least: downTo([...plate.querySelectorAll('[data-needed]')].at(-1)),
      facts: downTo(plate.querySelector(`.${styles.notes}`)?.previousElementSibling),
      whole: Math.ceil(whole),
    };
    delete plate.dataset.measured;
    heights.set(width, measured);
    return measured;
  };
}

/** Without the room of the lines that are out of sight because they wouldn't fit. */
function shownHeight(plate: HTMLElement): number {
  const { top, right } = plate.getBoundingClientRect();
  const lines = [...(plate.firstElementChild?.children ?? [])].map((line) =>
    line.getBoundingClientRect(),
  );
  const ends = lines.filter((line) => line.left < right).map((line) => line.bottom - top);
  return Math.ceil(Math.max(0, ...ends) + edgeOf(plate));
}

/** The padding and the border below the last line, which grow with the letters. */
function edgeOf(plate: HTMLElement): number {
  const card = plate.firstElementChild;
  if (!card) return 0;
  const { paddingBottom, borderBottomWidth } = getComputedStyle(card);
  return (Number.parseFloat(paddingBottom) || 0) + (Number.parseFloat(borderBottomWidth) || 0);
}
