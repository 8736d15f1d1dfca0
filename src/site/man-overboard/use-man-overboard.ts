/*
 * Keeps a single man-overboard mark in a stored preference and works out the way back to it.
 * useManOverboard makes and clears the mark from the position at that moment; useWayBack follows
 * readings, clock and page visibility, and writes its corrections to the same preference. Both
 * build marks with markFrom and solve them with wayBack.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import {
  buildMobMark,
  type MobMark,
  type MobSolution,
  solveMob,
} from '../../instruments/position-fix/live-bearing.ts';
import { isPageHidden, onPageVisibilityChange } from '../device/page-hidden.ts';
import { measuringPoint, type PositionReading } from '../position/position-reading.ts';
import { useBoatPosition, usePositionReading } from '../position/use-boat-position.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { useNow } from '../ui/use-now.ts';
import { betterMark, correctedMark, MOB_MARK, moveMark } from './mob-mark.ts';

export function useManOverboard() {
  const position = useBoatPosition();
  const [mark, setMark] = usePreference(MOB_MARK);
  const drop = useCallback(() => {
    const latest = markFrom(position.get(), Date.now());
    const made = mark ? betterMark(mark, latest) : latest;
    setMark(made);
    // The time of this press, not made.droppedAt: a mark that was kept may be much older.
    return { mark: made, way: wayBack(made, position.get(), latest.droppedAt) };
  }, [position, mark, setMark]);
  const clear = useCallback(() => setMark(null), [setMark]);
  return { mark, drop, clear };
}

/** From the last known fix, however old: the mark itself says how old it was. */
const markFrom = ({ sample, quality }: PositionReading, droppedAt: number): MobMark =>
  buildMobMark(droppedAt, sample, quality?.tier ?? null);

function wayBack(mark: MobMark, reading: PositionReading, now: number, hidden = false) {
  const { fix, ...standing } = measuringPoint(reading);
  return solveMob(mark, fix, now, { hidden, ...standing });
}

/** A correction of the clock smaller than this can't be told from its own ticking. */
const SET_BACK_MS = 1000;

/** The way back to a mark, every second. */
export function useWayBack(mark: MobMark): MobSolution {
  const reading = usePositionReading();
  const now = useNow(1000);
  const hidden = usePageHidden();
  const [, setMark] = usePreference(MOB_MARK);
  const before = useRef(now);
  useEffect(() => {
    const byMs = now - before.current;
    before.current = now;
    // Shifting the mark with the clock keeps the elapsed time: set back an hour, the mark moves
    // back about an hour too.
    if (byMs < -SET_BACK_MS) setMark(moveMark(mark, byMs));
  }, [now, mark, setMark]);
  useEffect(() => {
    const corrected = correctedMark(mark, markFrom(reading, mark.droppedAt));
    // The same object back means nothing to correct. Writing regardless would change mark and
    // could run this effect again without end.
    if (corrected !== mark) setMark(corrected);
  }, [reading, mark, setMark]);
  return wayBack(mark, reading, now, hidden);
}

export function usePageHidden(): boolean {
  const [isHidden, setHidden] = useState(isPageHidden);
  useEffect(() => onPageVisibilityChange(() => setHidden(isPageHidden())), []);
  return isHidden;
}
