// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import type { AccountList } from './account-list.ts';
import type { AccountStore } from './account-records.ts';
import { useAccountRecords } from './use-account-records.ts';

type Mark = { id: string };
type Tell = (list: AccountList<Mark>) => void;

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("empties the list with the account, and never shows one user another's records", () => {
  const watchers = new Map<string, Tell>();
  const store = {
    watch(userId: string, tell: Tell) {
      watchers.set(userId, tell);
      return () => watchers.delete(userId);
    },
  } as Partial<AccountStore<Mark>> as AccountStore<Mark>;
  const drawn: string[] = [];
  function Marks({ userId }: { userId: string | null }) {
    const { state, records } = useAccountRecords(store, userId);
    drawn.push(`${userId}: ${state} ${records.map((mark) => mark.id)}`);
    return null;
  }
  const root = createRoot(document.createElement('div'));
  const show = (userId: string | null) => act(() => root.render(<Marks userId={userId} />));

  show('ann');
  act(() => watchers.get('ann')?.({ state: 'read', records: [{ id: 'a' }] }));
  show('ben');
  expect([...watchers.keys()]).toEqual(['ben']);
  show(null);
  expect(watchers.size).toBe(0);
  expect(drawn).toEqual(['ann: unread ', 'ann: read a', 'ben: unread ', 'null: unread ']);
});
