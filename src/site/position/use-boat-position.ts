import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { readNmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { FixQualityTuning } from '../../instruments/position-fix/fix-quality.ts';
import type { LatLon } from '../../lib/geodesy.ts';
import { isPageHidden, onPageVisibilityChange } from '../device/page-hidden.ts';
import { neededContext } from '../ui/needed-context.ts';
import { orHostPhone } from './host-phone.ts';
import { usePublishPageFix } from './page-fix.ts';
import { PositionReader } from './position-reader.ts';
import type { PositionReading } from './position-reading.ts';
import { PositionSwitch } from './position-switch.ts';
import { type PositionSourceDescriptor, readPositionSource } from './sources/position-source.ts';
import type { SourceInForce, SourceWatch } from './sources/source-in-force.ts';

/** The boat's position on the chart screen: to be read, followed and switched. */
export interface BoatPosition {
  get(): PositionReading;
  subscribe(listener: () => void): () => void;
  comesFrom: PositionSourceDescriptor['kind'];
  /** Which instrument gives it now, if one does. */
  inForce: SourceWatch;
  tuning: FixQualityTuning;
  isSwitchable: boolean;
  /** Starts the position; asks again if the user or the browser had refused. */
  turnOn(): void;
  turnOff(): void;
  /** Starts it whatever the user chose; answers the function that gives it back. */
  borrow(): () => void;
}

export const [BoatPositionProvider, useBoatPosition] = neededContext<BoatPosition>(
  'Only the chart screen knows where the boat is',
);

/** The whole reading, as it changes with every fix. */
export const usePositionReading = (): PositionReading => {
  const { subscribe, get } = useBoatPosition();
  return useSyncExternalStore(subscribe, get);
};

/** The instrument that gives the position now, as it changes. */
export function useSourceInForce(): SourceInForce {
  const { subscribe, get } = useBoatPosition().inForce;
  return useSyncExternalStore(subscribe, get);
}

/** One value of the reading, for those who need nothing else; it must be no new object each time. */
export const usePositionFact = <Fact>(
  { subscribe, get }: Pick<BoatPosition, 'subscribe' | 'get'>,
  select: (reading: PositionReading) => Fact,
): Fact => useSyncExternalStore(subscribe, () => select(get()));

/** Where the boat is to a mile, which is enough to know how the sun stands. */
export function useRoughPlace(position: BoatPosition): LatLon | null {
  const lat = usePositionFact(position, ({ sample }) => sample && toHundredth(sample.latitude));
  const lon = usePositionFact(position, ({ sample }) => sample && toHundredth(sample.longitude));
  return useMemo(() => (lat === null || lon === null ? null : { lat, lon }), [lat, lon]);
}

const toHundredth = (degrees: number): number => Math.round(degrees * 100) / 100;

/** Reads the boat's position for as long as the chart screen is there. */
export function useBoatPositionSource(): BoatPosition {
  const [{ source, reader, shown, power, position }] = useState(openPosition);
  useEffect(() => source.follow?.(), [source]);
  useEffect(() => reader.followSource(), [reader]);
  useEffect(() => shown.follow(), [shown]);
  useEffect(() => {
    const note = () => reader.noteHidden(isPageHidden());
    note();
    return onPageVisibilityChange(note);
  }, [reader]);
  useEffect(() => {
    void power.launch();
    return () => power.close();
  }, [power]);
  useEffect(() => reportUse(source.kind, reader), [source, reader]);
  // What comes from the Host doesn't go back there.
  usePublishPageFix(reader, source.server ?? null);
  return position;
}

function openPosition() {
  const source = readPositionSource();
  const reader = new PositionReader(source);
  const shown = orHostPhone(reader);
  const power = new PositionSwitch(reader, source.launch);
  const position: BoatPosition = {
    get: shown.get,
    subscribe: shown.subscribe,
    comesFrom: source.kind,
    inForce: source.inForce,
    tuning: source.tuning,
    isSwitchable: power.isSwitchable,
    turnOn: () => power.turnOn(),
    turnOff: () => power.turnOff(),
    borrow: () => power.borrow(),
  };
  return { source, reader, shown, power, position };
}

/** Tells the desktop application what the chart makes of the position, for its instruments window. */
export function reportUse(
  source: 'instrument' | 'signalk' | 'browser',
  { get, subscribe }: Pick<BoatPosition, 'get' | 'subscribe'>,
  bridge = readNmeaBridge(),
): () => void {
  let reported = '';
  const report = () => {
    const { state, stale, gate, quality } = get();
    const standing = { stream: state.kind, stale, held: gate?.kind === 'held' };
    const use = { source, ...standing, tier: quality?.tier ?? null };
    const text = JSON.stringify(use);
    if (text === reported) return;
    reported = text;
    bridge?.reportUse?.(use);
  };
  report();
  const end = subscribe(report);
  return () => {
    end();
    bridge?.reportUse?.(null);
  };
}
