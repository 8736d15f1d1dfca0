// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MirlAuthContext } from '../../auth/MirlAuthContext.tsx';
import { hostPlatform } from '../../storage/host-platform.ts';
import { LEFT_RECORDS as WORDS } from '../account-words.ts';
import { LeftRecordsNote } from './LeftRecordsNote.tsx';
import { unfinishedLeavings } from './unfinished-leavings.ts';

beforeEach(async () => {
  for (const owner of ['ann', 'ben'])
    await hostPlatform.records.put('waypoint', `${owner}:a`, { record: { id: 'a' } });
});
afterEach(() => vi.restoreAllMocks());

function open() {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  return {
    show: (auth: { loading: boolean; user: { id: string } | null }) =>
      flushSync(() =>
        root.render(
          <MirlAuthContext value={auth as never}>
            <LeftRecordsNote />
          </MirlAuthContext>,
        ),
      ),
    says: (text: string) => vi.waitFor(() => expect(place.textContent).toContain(text)),
    press: (label: string) =>
      vi.waitFor(() => {
        const buttons = [...place.querySelectorAll('button')];
        buttons.find(({ textContent }) => textContent === label)!.click();
      }),
  };
}

it('never offers the records of whoever is signed in', async () => {
  const { show, says } = open();
  const look = vi.spyOn(hostPlatform.records, 'keys');
  show({ loading: true, user: null });
  expect(look).not.toHaveBeenCalled();
  show({ loading: false, user: { id: 'ann' } });
  await says('still has 1 waypoint of');
  show({ loading: false, user: null });
  await says('still has 2 waypoints of');
});

it('says that something could not be removed, and leaves it to the next page', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(hostPlatform.records, 'clearAll').mockRejectedValue(new Error('disk'));
  const { show, says, press } = open();
  show({ loading: false, user: { id: 'ann' } });
  await press(WORDS.remove);
  await press(WORDS.confirm);
  await says(WORDS.failed);
  expect(unfinishedLeavings()).toEqual(['ben']);
});
