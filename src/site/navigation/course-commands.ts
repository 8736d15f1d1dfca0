import * as v from 'valibot';
import { isValidPosition } from '../../instruments/position-fix/live-bearing.ts';
import { count, finite, readerOf, record } from '../../lib/schema.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import { courseNameText, pushedFollow } from './pushed-route.ts';

const goTo = v.pipe(
  record({
    kind: v.literal('goto'),
    latitude: finite,
    longitude: finite,
    name: v.nullable(courseNameText),
  }),
  v.check((at) => isValidPosition(at)),
  v.transform(({ kind, name, ...point }) => ({ kind, point, name })),
);

const follow = v.pipe(
  v.custom<unknown>((order) => membersOf(order).kind === 'follow'),
  pushedFollow,
  v.transform((pushed) => ({ kind: 'follow' as const, pushed })),
);

const command = v.union([
  goTo,
  follow,
  record({ kind: v.literal('step'), delta: v.picklist([1, -1]), leg: v.optional(finite) }),
  record({ kind: v.literal('jump'), pointIndex: count }),
  record({ kind: v.literal('stop') }),
]);

/** What a paired device may ask of the chart. */
export type CourseCommand = v.InferOutput<typeof command>;

/** Refuses an order that isn't wholly understood: none is carried out in part. */
export const parseCourseCommand = readerOf(
  record({ id: v.pipe(v.string(), v.maxLength(32)), command }),
);
