// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { hostPlatform } from '../storage/host-platform.ts';
import { openKey } from './open-passage-texts.ts';
import { useWasRecording } from './use-was-recording.ts';

// React warns about updates within `act` unless the environment declares itself this way.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('knows that a passage was being recorded, of the account that looks', async () => {
  // Stored before anything is rendered, since the hook reads in an effect after mounting.
  await hostPlatform.kv.set(openKey('ann'), 'p1');
  const seen = new Map<string, boolean>();
  const Look = ({ userId }: { userId: string }) => {
    // Overwritten at each render, so the map holds the latest answer for each account.
    seen.set(userId, useWasRecording(userId));
    return null;
  };
  await act(async () =>
    createRoot(document.createElement('div')).render([
      <Look key="ann" userId="ann" />,
      <Look key="ben" userId="ben" />,
    ]),
  );
  // The store answers asynchronously, possibly after `act` has returned, hence the polling.
  await expect.poll(() => seen.get('ann')).toBe(true);
  expect(seen.get('ben')).toBe(false);
});
