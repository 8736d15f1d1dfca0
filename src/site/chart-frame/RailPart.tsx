import { type ReactNode, useId, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { createValueStore } from '../../lib/value-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { textScale } from '../ui/text-scale.ts';
import { chromeSpace } from './chrome-space.ts';
import { type RailClaim, shareRail } from './rail-room.ts';

/** What the parts of the rail have asked for, the latest claim last. */
const claims = createValueStore<ReadonlyMap<string, RailClaim>>(new Map());

/** By so much a button is larger on electronic paper, and letters nearly as much. */
const ON_PAPER = 52 / 44;

/**
 * A part of the rail on the leading side. It says what it needs, and draws itself as high as the number
 * of steps allows that it is granted.
 */
export function RailPart({
  steps,
  children,
}: {
  steps: RailClaim;
  children(granted: number): ReactNode;
}) {
  const isPaper = usePreference(PREFERENCES.einkMode)[0] !== 'off';
  const [letters] = useState(textScale);
  const scale = letters * (isPaper ? ON_PAPER : 1);
  const needed = steps.map(({ rank, least }) => ({ rank, least: Math.ceil(least * scale) }));
  const granted = useGrantedSteps(needed);
  const least = needed[granted - 1]?.least;
  return (
    <div
      className="mirl-rail-part"
      data-alarm={steps[0]?.rank === 'alarm' || undefined}
      hidden={least === undefined}
      style={{ minHeight: least }}
    >
      {children(granted)}
    </div>
  );
}

/** The height at the rail's upper end that belongs to what stands over its side of the chart. */
const ground = createValueStore(0);

/** Keeps that height free; answers how many of the steps are granted. */
export function useRailGround(steps: RailClaim): number {
  const granted = useGrantedSteps(steps);
  const height = steps[granted - 1]?.least ?? 0;
  useLayoutEffect(() => {
    ground.set(height);
    return () => ground.set(0);
  }, [height]);
  return granted;
}

export const useTakenGround = (): number => useSyncExternalStore(ground.subscribe, ground.get);

function useGrantedSteps(steps: RailClaim): number {
  const id = useId();
  const written = JSON.stringify(steps);
  useLayoutEffect(() => {
    const others = () => [...claims.get()].filter(([key]) => key !== id);
    claims.set(new Map([...others(), [id, JSON.parse(written)]]));
    return () => claims.set(new Map(others()));
  }, [id, written]);
  const granted = useSyncExternalStore(subscribe, () => {
    const index = [...claims.get().keys()].indexOf(id);
    const { railBand, alarmBand, isRailMeasured } = chromeSpace.get();
    if (index < 0 || !isRailMeasured) return steps.length;
    const all = [...claims.get().values()];
    const isAlarming = all.some(([first]) => first?.rank === 'alarm');
    return shareRail(all, isAlarming ? alarmBand : railBand)[index];
  });
  return Math.min(granted ?? 0, steps.length);
}

function subscribe(listener: () => void): () => void {
  const endings = [claims.subscribe(listener), chromeSpace.subscribe(listener)];
  return () => {
    for (const end of endings) end();
  };
}
