import * as v from 'valibot';
import { readerOf, record, textUpTo } from '../../../../src/lib/schema.ts';

const LONGEST_LABEL = 64;

const id = v.pipe(v.string(), v.regex(/^[\w-]{1,64}$/));

/** A press of a button in the Host Mode window. */
const HOST_ACTION = v.union([
  record({
    kind: v.picklist([
      'turn-on',
      'turn-off',
      'remove-block',
      'open-connect',
      'close-connect',
      'unpick-gps',
    ]),
  }),
  record({ kind: v.literal('show-qr'), show: v.boolean() }),
  record({ kind: v.picklist(['allow-request', 'deny-request']), requestId: id }),
  record({ kind: v.picklist(['remove-device', 'make-captain', 'pick-gps']), deviceId: id }),
  record({
    kind: v.literal('serve'),
    requestId: id,
    answer: v.picklist(['remember', 'once', 'no']),
    label: textUpTo(LONGEST_LABEL),
  }),
  record({ kind: v.literal('forget-network'), id }),
  record({ kind: v.literal('crew-may-save'), on: v.boolean() }),
]);

export type HostAction = v.InferOutput<typeof HOST_ACTION>;

/** Null for whatever the window doesn't offer. */
export const asHostAction = readerOf(HOST_ACTION);
