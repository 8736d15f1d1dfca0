import { onRecordChange } from '../../records/record-changes.ts';

export const OFFLINE_PACK_NAMESPACE = 'offline_pack';

/**
 * In "kv": the chart files whose records have gone before them. They are gigabytes, which a tab that is
 * closed too early, or a device that refuses, must not leave behind for good.
 */
export const LEFT_PACKS_KEY = 'dudariva.packs.left';

/** Calls back after a change of any account's packs, also by another tab. */
export const subscribePacksChanged = (listener: () => void): (() => void) =>
  onRecordChange(({ namespace }) => {
    if (namespace === OFFLINE_PACK_NAMESPACE) listener();
  });
