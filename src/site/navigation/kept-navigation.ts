import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { asRecord, finiteOrNull, isFiniteNumber } from '../../lib/unknown-values.ts';
import { type LegOrigin, type NavigationLeg, UNNAMED_POINT } from './leg.ts';

/** What the application keeps of the navigation while it reloads a page that had failed. */
export interface KeptNavigation {
  v: 1;
  /** Whether the chart follows the boat. */
  following: boolean;
  leg: NavigationLeg | null;
  /** The followed route; it is kept only together with a leg to a mark. */
  route: KeptRoute | null;
}

export interface KeptRoute {
  routeId: string;
  legIndex: number;
}

export const keptNavigation = (
  following: boolean,
  leg: NavigationLeg | null,
  route: KeptRoute | null,
): KeptNavigation => ({ v: 1, following, leg, route: leg?.markId ? route : null });

export function readKeptNavigation(value: unknown): KeptNavigation | null {
  const kept = asRecord(value);
  if (kept?.v !== 1) return null;
  return keptNavigation(kept.following === true, readLeg(kept.leg), readRoute(kept.route));
}

const LONGEST_TEXT = 500;

const readText = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' && value.length <= LONGEST_TEXT ? value : null;

function readRoute(value: unknown): KeptRoute | null {
  const { routeId, legIndex } = asRecord(value) ?? {};
  const id = readText(routeId);
  const isIndex = Number.isInteger(legIndex) && Number(legIndex) >= 0;
  return id !== null && isIndex ? { routeId: id, legIndex: Number(legIndex) } : null;
}

/** A leg is taken whole or not at all: half a course line would lead astray. */
function readLeg(value: unknown): NavigationLeg | null {
  const kept = asRecord(value);
  const place = readPlace(kept);
  if (!kept || !place) return null;
  const markId = readText(kept.markId);
  const name = kept.markId === null ? UNNAMED_POINT : readText(kept.name);
  if (name === null || (markId === null && kept.markId !== null)) return null;
  const origin = readPlace(asRecord(kept.origin));
  if (!origin && kept.origin !== null) return null;
  const originName = readText(kept.originName);
  if (originName === null && kept.originName !== null) return null;
  const target = { markId, name, ...place, origin };
  if (kept.originKind === 'fix') return { ...target, originKind: 'fix', originName: null };
  return kept.originKind === 'mark' && origin && markId
    ? { ...target, originKind: 'mark', originName }
    : null;
}

function readPlace(value: Readonly<Record<string, unknown>> | null): LegOrigin | null {
  const { latitude, longitude, startedAt } = value ?? {};
  if (!isFiniteNumber(latitude) || !isFiniteNumber(longitude)) return null;
  const at = finiteOrNull(startedAt);
  return at !== null && isValidPosition({ latitude, longitude })
    ? { latitude, longitude, startedAt: at }
    : null;
}
