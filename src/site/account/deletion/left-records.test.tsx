// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MirlAuthContext } from '../../auth/MirlAuthContext.tsx';
import { hostPlatform } from '../../storage/host-platform.ts';
import { LEFT_RECORDS as WORDS } from '../account-words.ts';
import { DeletedElsewhere } from './DeletedElsewhere.tsx';
import { LeftRecordsNote } from './LeftRecordsNote.tsx';
import { unfinishedLeavings } from './unfinished-leavings.ts';

// Puts one waypoint each for two owners back before every test, as a test may have removed them.
// Notes of unfinished leavings are not reset here.
beforeEach(async () => {
  for (const owner of ['ann', 'ben'])
    await hostPlatform.records.put('waypoint', `${owner}:a`, { record: { id: 'a' } });
});
afterEach(() => vi.restoreAllMocks());

interface Auth {
  loading: boolean;
  user: { id: string } | null;
  endSession?: () => Promise<void>;
}

/**
 * Each call mounts into a new element, and the helpers look only inside it, so what an earlier
 * test left in the document cannot answer for this one.
 */
function open(part = <LeftRecordsNote />) {
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  return {
    show: (auth: Auth) =>
      flushSync(() =>
        root.render(
          <MemoryRouter>
            <MirlAuthContext value={auth as never}>{part}</MirlAuthContext>
          </MemoryRouter>,
        ),
      ),
    says: (text: string) => vi.waitFor(() => expect(place.textContent).toContain(text)),
    press: (label: string) =>
      vi.waitFor(() => {
        const buttons = [...place.querySelectorAll('button')];
        // While the button is not there yet, the click on undefined throws and waitFor tries
        // again; the first click that succeeds ends the wait.
        buttons.find(({ textContent }) => textContent === label)!.click();
      }),
  };
}

it('never offers the records of whoever is signed in', async () => {
  const { show, says } = open();
  const look = vi.spyOn(hostPlatform.records, 'keys');
  show({ loading: true, user: null });
  // Until the sign-in is known, nobody can say whose records are left over, so they are not even
  // looked for.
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
  // Only ben is noted, because ann is signed in. The note is made before the removal and outlasts
  // its failure.
  expect(unfinishedLeavings()).toEqual(['ben']);
});

it('ends the sign-in to a deleted account with its records, and stays open when they stay', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const clearing = vi.spyOn(hostPlatform.records, 'clearAll');
  // Fails once only, so the second press reaches the real clearAll.
  clearing.mockRejectedValueOnce(new Error('disk'));
  const endSession = vi.fn(async () => {});
  const onClose = vi.fn();
  const left = { userIds: ['ann'], what: '1 waypoint' };
  const { show, says, press } = open(<DeletedElsewhere left={left} onClose={onClose} />);
  show({ loading: false, user: { id: 'ann' }, endSession });
  await press(WORDS.remove);
  await says(WORDS.failed);
  // The sign-in is ended before the records are removed, so it has ended although they are still
  // here.
  expect([endSession.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0]);
  await press(WORDS.remove);
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
});
