import * as v from 'valibot';
import { eachOfList, orNull, readerOf, record } from '../../lib/schema.ts';
import { IDB_NAMESPACES } from '../storage/browser-database.ts';

/** Tells every page and worker of this origin which of an account's records were just written. */
const recordChange = record({
  namespace: v.picklist(IDB_NAMESPACES),
  userId: v.string(),
  /** Null when it may be any of them. */
  ids: orNull(v.pipe(eachOfList(v.string()), v.readonly())),
});
export type RecordChange = Readonly<v.InferOutput<typeof recordChange>>;

/** Another tab may still run an earlier release. */
const readRecordChange = readerOf(recordChange);

type Listener = (change: RecordChange) => unknown;

const CHANNEL_NAME = 'dudariva.records';
const listeners = new Set<Listener>();
let channel: BroadcastChannel | null = null;

/** Settles once the listeners of this very page have taken the change up. */
export async function announceRecordChange(change: RecordChange): Promise<void> {
  const sender = channel ?? openChannel();
  sender?.postMessage(change);
  if (sender !== channel) sender?.close();
  await tellListeners(change);
}

/** What a listener answers is awaited by the writer, if that writer is in the same page. */
export function onRecordChange(listener: Listener): () => void {
  const subscription: Listener = (change) => listener(change);
  listeners.add(subscription);
  channel ??= listenToOthers();
  return () => {
    listeners.delete(subscription);
    if (listeners.size > 0) return;
    channel?.close();
    channel = null;
  };
}

async function tellListeners(change: RecordChange): Promise<void> {
  await Promise.allSettled([...listeners].map(async (listener) => listener(change)));
}

function listenToOthers(): BroadcastChannel | null {
  const opened = openChannel();
  if (opened) {
    opened.onmessage = ({ data }: MessageEvent<unknown>) => {
      const change = readRecordChange(data);
      if (change) void tellListeners(change);
    };
  }
  return opened;
}

/** Null where the browser has none: such a page hears only of its own changes. */
const openChannel = (): BroadcastChannel | null =>
  typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(CHANNEL_NAME);
