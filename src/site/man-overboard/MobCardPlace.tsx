import { useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { Position } from '../../lib/geodesy.ts';
import { screenView } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { chromeSpace } from '../chart-frame/chrome-space.ts';
import { usePressing } from '../chart-frame/pressing-matters.ts';
import { usePositionReading } from '../position/use-boat-position.ts';
import { useNow } from '../ui/use-now.ts';
import { type CardRoom, roomForCard } from './card-room.ts';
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
  const [textHeight] = useState(createTextMeasure);
  // The chart moves under the card, and its text changes.
  useNow(1000);
  useLayoutEffect(() => {
    if (!ground.current || !plate.current) return;
    const { style } = plate.current;
    const { offsetLeft, clientWidth: width, clientHeight: height } = ground.current;
    const view = map && screenView(map);
    const onGround = (place: Position | null) => {
      const at = place && view?.point(place);
      return at ? { x: at.x - offsetLeft, y: at.y } : null;
    };
    const { topChromeHeight: top, bottomChromeHeight: bottom, railWidth, railHeight } = chrome;
    room.current = roomForCard(
      { width, height, top, bottom, railWidth, railHeight },
      { boat: onGround(sample), pin: mark?.kind === 'positioned' ? onGround(mark) : null },
      textHeight(plate.current),
      room.current,
    );
    style.width = `${room.current.width}px`;
    style.translate = `${room.current.left}px ${room.current.top}px`;
    style.maxHeight = `${room.current.height}px`;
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
 * How high a card with all of its text is at a width. It is looked up as long as nothing but figures
 * has changed: measuring would take the notes from under the finger that scrolls them.
 */
function createTextMeasure() {
  const heights = new Map<number, number>();
  let text = '';
  return (card: HTMLElement) => {
    const words = card.textContent.replace(/\d/g, '');
    if (words !== text) heights.clear();
    text = words;
    return (width: number): number => {
      const known = heights.get(width);
      if (known !== undefined) return known;
      Object.assign(card.style, { width: `${width}px`, maxHeight: 'none' });
      heights.set(width, card.offsetHeight);
      return card.offsetHeight;
    };
  };
}
