import { onRecordChange } from '../../records/record-changes.ts';

export const OFFLINE_PACK_NAMESPACE = 'offline_pack';

/** Calls back after a change of any account's packs, also by another tab. */
export const subscribePacksChanged = (listener: () => void): (() => void) =>
  onRecordChange(({ namespace }) => {
    if (namespace === OFFLINE_PACK_NAMESPACE) listener();
  });
