import type { NmeaSource } from '../../../instruments/feeds/feed-records.ts';
import type { Position } from '../../../lib/geodesy.ts';
import type { DistanceUnits } from '../../../lib/units.ts';
import type { OwnSwitch } from '../boat-position.ts';
import { type PositionReading, usableFix } from '../position-reading.ts';
import { type PlaceAtBoat, waterAreaLine } from '../words/place-words.ts';
import { feedSourceLabel, POSITION_BAR_WORDS as WORDS } from '../words/position-bar-words.ts';
import { marksUncertain, positionSourceLine } from '../words/position-words.ts';
import { firewallPositionWords } from '../words/silent-gps-words.ts';

/** What the position bar shows, and what a press of it does. */
export interface WhereAmIModel {
  label: string;
  /** Only ones that may be copied: never old, doubtful or wide ones. */
  coordinates: Position | null;
  action: 'turnOn' | 'copy' | null;
  tone: 'action' | 'ordinary' | 'degraded';
  place: PlaceAtBoat | null;
}

export function describeWhereAmI({
  reading,
  units,
  feed,
  ownSwitch,
  place,
}: {
  reading: PositionReading;
  units: DistanceUnits;
  /** The instrument that the user chose, when the position comes from one. */
  feed: NmeaSource | null;
  ownSwitch: OwnSwitch;
  place: PlaceAtBoat | null;
}): WhereAmIModel {
  const { state, quality, stale, running, voice } = reading;
  const sourceLine = positionSourceLine(state, quality, units, voice);
  const says = (label: string, tone: WhereAmIModel['tone'] = 'ordinary'): WhereAmIModel => ({
    label,
    tone,
    coordinates: null,
    action: null,
    place: null,
  });
  if (ownSwitch === 'off' && (!running || state.kind !== 'fixed'))
    return { ...says(running ? sourceLine : WORDS.off, 'action'), action: 'turnOn' };
  if (!running) return says(sourceLine);
  if (state.kind === 'waiting' && feed) {
    const isBlocked = state.cause === 'windowsFirewall';
    const suffix = isBlocked ? ` · ${firewallPositionWords().barSuffix}` : '';
    return says(`${WORDS.waitingFor} ${feedSourceLabel(feed)}${suffix}`);
  }
  if (state.kind !== 'fixed') return says(sourceLine);
  if (stale) return says(WORDS.stale);
  const fix = usableFix(reading);
  if (!fix || !quality) return says(sourceLine, 'degraded');
  const isUncertain = marksUncertain(quality.tier);
  const placeLabel = place && !isUncertain ? waterAreaLine(place, units) : null;
  return {
    label: placeLabel ?? sourceLine,
    coordinates: { latitude: fix.latitude, longitude: fix.longitude },
    action: 'copy',
    tone: isUncertain ? 'degraded' : 'ordinary',
    place: placeLabel === null ? null : place,
  };
}

/** Where the water is to be named: only for a position sharp enough to tell one from the next. */
export const placeNamingPoint = (reading: PositionReading): Position | null => {
  const { running, stale, quality } = reading;
  return running && !stale && quality?.tier === 'ordinary' ? usableFix(reading) : null;
};
