/*
 * Holds the measurement of the chart screen and shares it through a context. Changes hand the
 * previous state to a function from measurement.ts; the spans follow from the result. An effect
 * turns the spans into a sentence for the hidden status paragraph and stays silent when the
 * sentence is the one it said last.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { Position } from '../../lib/geodesy.ts';
import { usePressing } from '../chart-frame/pressing-matters.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { neededContext } from '../ui/needed-context.ts';
import { useAnnouncement } from '../ui/use-announcement.ts';
import { MEASURE_WORDS, saidMeasured } from './measure-words.ts';
import {
  addPoint,
  appendAt,
  finishAt,
  type MeasuredSpan,
  type MeasureState,
  measuredSpans,
  movePoint,
  OFF,
  placeSpan,
  removePoint,
  selectPoint,
  startAt,
} from './measurement.ts';

export interface Measure {
  state: MeasureState;
  /** Empty until there are two points. */
  spans: readonly MeasuredSpan[];
  startAt(from: Position): void;
  finishAt(to: Position): void;
  placeSpan(from: Position, to: Position): void;
  movePoint(index: number, to: Position): void;
  selectPoint(index: number): void;
  addPoint(distanceM: number): void;
  appendAt(point: Position): void;
  removePoint(index?: number): void;
  clear(): void;
}

export const [MeasureContext, useMeasure] = neededContext<Measure>(
  'Only the chart screen measures',
);

/** The one measurement of the chart screen; what comes of it is said aloud. */
export function MeasureProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(OFF);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const { announcement, announce } = useAnnouncement();
  const lastFigures = useRef<string | null>(null);
  const spans = useMemo(
    () => (state.kind === 'placed' ? measuredSpans(state.points) : []),
    [state],
  );
  useEffect(() => {
    const figures = saidMeasured(spans, units);
    // Null means that there are no spans yet. Selecting a point builds a new spans array with the
    // same text, and the comparison keeps that from being said twice.
    if (figures === null || figures === lastFigures.current) return;
    lastFigures.current = figures;
    announce(figures);
  }, [spans, units, announce]);

  // For changes that begin or end a measurement. Forgetting the last figures lets the next
  // measurement be announced even if it has the same ones.
  const begin = useCallback((change: (state: MeasureState) => MeasureState) => {
    lastFigures.current = null;
    setState(change);
  }, []);
  const clear = useCallback(() => {
    begin(() => OFF);
    // Said here because the effect has nothing to say once the spans are gone.
    announce(MEASURE_WORDS.saidRemoved);
  }, [begin, announce]);
  // Anything but 'off' counts, so Escape also drops a measurement that has only its first point.
  useEscapeHandler(state.kind !== 'off', clear);
  usePressing(state.kind !== 'off');
  // The announcement is left out of the value, so a new message does not by itself rebuild it for
  // every reader.
  const measure = useMemo<Measure>(
    () => ({
      state,
      spans,
      clear,
      startAt(from) {
        begin((before) => startAt(before, from));
        // One point gives no figures, so the effect would stay silent; the prompt is announced
        // directly.
        announce(MEASURE_WORDS.saidFirst);
      },
      placeSpan: (from, to) => begin((before) => placeSpan(before, from, to)),
      // Needs no reset of its own: startAt has already cleared the last figures, so the finished
      // measurement gets announced.
      finishAt: (to) => setState((before) => finishAt(before, to)),
      movePoint: (index, to) => setState((before) => movePoint(before, index, to)),
      selectPoint: (index) => setState((before) => selectPoint(before, index)),
      addPoint: (distanceM) => setState((before) => addPoint(before, distanceM)),
      appendAt: (point) => setState((before) => appendAt(before, point)),
      removePoint: (index) => setState((before) => removePoint(before, index)),
    }),
    [state, spans, clear, begin, announce],
  );
  return (
    <MeasureContext value={measure}>
      {children}
      <p role="status" className="mirl-hidden" data-testid="chart.measure.announcement">
        {announcement}
      </p>
    </MeasureContext>
  );
}
