import { useEffect, useState } from 'react';
import { hostPlatform } from '../storage/host-platform.ts';
import { openKey } from './open-passage-texts.ts';

/** Whether a passage was being recorded when this page was opened: it goes on at once, chart or not. */
export function useWasRecording(userId: string): boolean {
  const [wasRecording, setWasRecording] = useState(false);
  useEffect(() => {
    let isWanted = true;
    hostPlatform.kv.get(openKey(userId)).then(
      (id) => isWanted && id !== null && setWasRecording(true),
      (failure) => console.warn('[passage] the device could not say what is recorded', failure),
    );
    return () => {
      isWanted = false;
    };
  }, [userId]);
  return wasRecording;
}
