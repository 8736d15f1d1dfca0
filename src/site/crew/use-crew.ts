import { useCallback, useEffect, useRef, useState } from 'react';
import { isPageHidden, onPageVisibilityChange } from '../device/page-hidden.ts';
import {
  acceptConnection,
  type CrewActionResult,
  createInvite,
  declineConnection,
  loadCrew,
  revokeInvite,
  withdrawConnection,
} from './crew-client.ts';
import type { InviteKind } from './crew-token.ts';
import type { CrewView } from './crew-view.ts';
import { REFUSALS } from './crew-words.ts';

type LoadOptions = Parameters<typeof loadCrew>[1];

/** Parts of the page that say for themselves why something was refused. */
type Section = 'roster' | InviteKind;

const UNREAD = { kind: 'unknown', reason: 'unreadable' } as const;
const UNREADABLE: CrewView = { connections: UNREAD, invites: UNREAD };

/** After this long the page shows what it has written here, and goes on waiting for the server. */
const PATIENCE_MS = 1000;
/** A dead line behind a living router doesn't tell when it is back. */
const RETRY_MS = 30_000;

/** The account's crew and invitations, first as the device has them, and what can be done with them. */
export function useCrew(userId: string) {
  const [view, setView] = useState<CrewView | null>(null);
  const [refusals, setRefusals] = useState<Partial<Record<Section, string>>>({});
  /** Connections and invitations by id, and the kinds of which one is being made. */
  const [busy, setBusy] = useState<readonly string[]>([]);
  const latest = useRef(0);

  const load = useCallback(
    async (options?: LoadOptions) => {
      latest.current += 1;
      const own = latest.current;
      const read = await loadCrew(userId, options).catch(() => UNREADABLE);
      if (own === latest.current) setView(read);
    },
    [userId],
  );

  useEffect(() => {
    let isGone = false;
    const begin = async () => {
      const known = await loadCrew(userId, { reconcile: false }).catch(() => UNREADABLE);
      if (isGone) return;
      setView(known.connections.kind === 'ready' ? known : null);
      await load();
    };
    void begin();
    return () => {
      isGone = true;
      latest.current += 1;
    };
  }, [userId, load]);

  const isCutOff = view !== null && [view.connections, view.invites].some(isOutOfReach);
  useEffect(() => {
    const comeBack = () => {
      if (!isPageHidden()) void load();
    };
    const retry = isCutOff ? setInterval(comeBack, RETRY_MS) : undefined;
    const endSight = onPageVisibilityChange(comeBack);
    window.addEventListener('online', comeBack);
    return () => {
      clearInterval(retry);
      endSight();
      window.removeEventListener('online', comeBack);
    };
  }, [load, isCutOff]);

  async function act<Value>(
    what: string,
    section: Section,
    work: () => Promise<CrewActionResult<Value>>,
    afterwards: (value: Value) => LoadOptions,
  ): Promise<void> {
    setBusy((before) => [...before, what]);
    setRefusals((before) => ({ ...before, [section]: undefined }));
    const early = setTimeout(() => void load({ reconcile: false }), PATIENCE_MS);
    const result = await work().catch(
      () => ({ kind: 'refused', message: REFUSALS.notSaved }) as const,
    );
    clearTimeout(early);
    const rest = () => setBusy((before) => before.filter((each) => each !== what));
    if (result.kind === 'done') return load(afterwards(result.value)).then(rest);
    // The user may try again at once, before the slow reload below has ended.
    setRefusals((before) => ({ ...before, [section]: result.message }));
    rest();
    return load();
  }

  const answer = (give: typeof acceptConnection) => (id: string) =>
    void act(
      id,
      'roster',
      () => give(userId, id, new Date()),
      ({ synced }) => ({ reconcile: false, failedCycle: !synced }),
    );

  return {
    view,
    refusals,
    busy,
    reload: () => void load(),
    accept: answer(acceptConnection),
    decline: answer(declineConnection),
    withdraw: answer(withdrawConnection),
    make: (kind: InviteKind) =>
      void act(
        kind,
        kind,
        () => createInvite(kind, new Date()),
        () => ({ reconcile: false }),
      ),
    cancel: (kind: InviteKind, id: string) =>
      void act(
        id,
        kind,
        () => revokeInvite(id, new Date()),
        () => undefined,
      ),
  };
}

const isOutOfReach = (slot: CrewView['connections' | 'invites']): boolean =>
  slot.kind === 'ready' ? slot.stale : slot.reason === 'unreadable';
