import * as v from 'valibot';
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { count, filledText, finite, flag, orNull, readerOf, record } from '../../lib/schema.ts';
import { type NavigationLeg, UNNAMED_POINT } from './leg.ts';

const text = v.pipe(v.string(), v.maxLength(500));
const filled = v.pipe(filledText, v.maxLength(500));
const place = { latitude: finite, longitude: finite, startedAt: finite };

const line = {
  ...place,
  origin: v.nullable(
    v.pipe(
      record(place),
      v.check((at) => isValidPosition(at)),
    ),
  ),
  originKind: v.picklist(['fix', 'mark']),
  originName: v.nullable(text),
};

/** A leg is taken whole or not at all: half a course line would lead astray. */
const leg = v.pipe(
  v.union([
    record({ ...line, markId: filled, name: filled }),
    record({ ...line, markId: v.null(), name: v.fallback(text, UNNAMED_POINT) }),
  ]),
  v.check((at) => isValidPosition(at)),
  v.check(({ originKind, origin }) => originKind === 'fix' || origin !== null),
  v.transform(
    (read): NavigationLeg => (read.originKind === 'fix' ? { ...read, originName: null } : read),
  ),
);

const route = record({ routeId: filled, legIndex: count });
type KeptRoute = v.InferOutput<typeof route>;

/** What the application keeps of the navigation while it starts a page anew. */
export interface KeptNavigation {
  v: 1;
  /** Whether the chart follows the boat. */
  following: boolean;
  leg: NavigationLeg | null;
  /** The followed route; it is kept only together with a leg to a mark. */
  route: KeptRoute | null;
  /** Where somebody went over board. Storage in the browser can lose the seconds before a kill. */
  mob: string | null;
}

export const keptNavigation = (
  following: boolean,
  leg: NavigationLeg | null,
  route: KeptRoute | null,
  mob: string | null = null,
): KeptNavigation => ({ v: 1, following, leg, route: leg?.markId ? route : null, mob });

export const readKeptNavigation = readerOf(
  v.pipe(
    record({
      v: v.literal(1),
      following: flag,
      leg: orNull(leg),
      route: orNull(route),
      mob: orNull(text),
    }),
    v.transform(({ following, leg, route, mob }) => keptNavigation(following, leg, route, mob)),
  ),
);
