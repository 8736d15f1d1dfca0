/*
 * Runs grants, withdrawals and resumed withdrawals against a pretended backend, to show that an
 * interrupted withdrawal is finished later without ending a newer grant. Requests from each trial
 * device go to the same net, which keeps the posted acts in one log and counts deletions. A test
 * queues failures by method just before the call that should meet them; once a queue is empty,
 * requests succeed again.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { NetClient } from '../device/net-client.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import {
  grantConsent,
  readConsentFor,
  resumeWithdrawalFor,
  WAYPOINT_SLICE as SLICE,
  withdrawConsent,
} from './consent-records.ts';
import { trialDevice } from './trial-device.fixture.ts';

const session = { userId: 'ann', accessToken: 'a', restUrl: 'http://x/', anonKey: 'k' };

let log: { occurred_at: string }[];
/** What the next requests of a kind are answered with, in place of the truth; 0 is no answer. */
let failures: { GET: number[]; POST: number[]; DELETE: number[] };
let deletions: number;

const net: NetClient = {
  async request({ method, body }) {
    // Each request uses up one entry. An empty queue and an undefined entry both mean success, and
    // 0 throws, which the code under test turns into status 0. A failed POST leaves the log as it
    // was.
    const status = failures[method as keyof typeof failures].shift();
    if (status === 0) throw new Error('no answer');
    const ok = status === undefined;
    if (ok && method === 'POST') log.push(...JSON.parse(body!));
    if (ok && method === 'DELETE') deletions += 1;
    return { ok, status: status ?? 200, json: ok ? log : null, text: '' };
  },
};

let device: ReturnType<typeof trialDevice>;
/**
 * This is a real reading: it uses up a queued GET failure and notes the last grant on the device,
 * as any other reading does.
 */
const status = async () => (await readConsentFor(SLICE, device, session)).status;

beforeEach(() => {
  device = trialDevice(net);
  log = [];
  failures = { GET: [], POST: [], DELETE: [] };
  deletions = 0;
});

describe('a consent', () => {
  // The last column counts the acts added by resuming. When the POST failed, the withdrawal is
  // still to be recorded, hence 1; when only the deletion failed, it is in the log already, hence
  // 0.
  it.each([
    ['recorded', { POST: [500] }, 'consent-insert-500', 'on', 1],
    ['sent', { POST: [0] }, 'consent-insert-0', 'on', 1],
    ['followed by the deletion', { DELETE: [503] }, 'purge-failed-503', 'off', 0],
  ] as const)('whose end could not be %s is ended later', async (_, cut, reason, after, more) => {
    expect(await grantConsent(SLICE, device, session)).toEqual({ ok: true });
    Object.assign(failures, structuredClone(cut));
    expect(await withdrawConsent(SLICE, device, session)).toEqual({ ok: false, reason });
    expect(await status()).toBe(after);
    const known = log.length;
    expect(await resumeWithdrawalFor(SLICE, device, session)).toEqual({ ok: true });
    expect([await status(), log.length - known, deletions]).toEqual(['off', more, 1]);
    expect(await resumeWithdrawalFor(SLICE, device, session)).toBeNull();
  });

  it.each(['this device', 'another device'])(
    'from the fast clock of %s is ended, though nobody could read it',
    async (whose) => {
      const granting = whose === 'this device' ? device : trialDevice(net);
      // The grant lies about eleven and a half days ahead. With the first reading failed, a
      // withdrawal is posted blind; if the second reading then shows a later grant, the withdrawal
      // is run once more with that grant noted.
      await grantConsent(SLICE, granting, session, Date.now() + 1e9);
      failures.GET = [500];
      expect(await withdrawConsent(SLICE, device, session)).toEqual({ ok: true });
      expect([await status(), deletions]).toEqual(['off', 1]);
    },
  );

  it.each([
    { line: 'cut', GET: [0], POST: [0] },
    { line: 'cut off halfway', GET: [], POST: [0] },
  ])(
    'given on another device outranks an older end that could not be told, the line $line',
    async ({ GET, POST }) => {
      await grantConsent(SLICE, device, session, 1_000);
      Object.assign(failures, { GET, POST });
      expect(await withdrawConsent(SLICE, device, session, 500)).toMatchObject({ ok: false });
      const elsewhere = trialDevice(net);
      await grantConsent(SLICE, elsewhere, session, 2_000);
      // The resumed withdrawal keeps the time of its first press, which lies before the grant at
      // 2000. Were it dated 3000, it would outrank that grant and delete copies that are wanted
      // again.
      expect(await resumeWithdrawalFor(SLICE, device, session, 3_000)).toEqual({ ok: true });
      expect([await status(), deletions]).toEqual(['on', 0]);
      expect(await resumeWithdrawalFor(SLICE, device, session)).toBeNull();
      // Pressed once more, it counts, whatever the clock says.
      expect(await withdrawConsent(SLICE, device, session, 500)).toEqual({ ok: true });
      expect([await status(), deletions]).toEqual(['off', 1]);
    },
  );

  it('that a full disk can’t end is pressed twice, and then said to be on', async () => {
    await grantConsent(SLICE, device, session, 1_000);
    failures.POST = [500];
    await withdrawConsent(SLICE, device, session, 1_000);
    await grantConsent(SLICE, trialDevice(net), session, 2_000);
    device.kv.set = () => Promise.reject(new Error('full'));
    // Whoever asked without end would be stopped by the last of these.
    failures.GET = [...new Array(6), ...new Array(100).fill(500)];
    // The pending withdrawal is older than the grant at 2000, and no later time can be stored.
    // Both presses find themselves outranked, so nothing is deleted. Each reads once, well within
    // the six readings that succeed.
    const outcome = await withdrawConsent(SLICE, device, session, 3_000);
    expect([outcome, deletions]).toEqual([{ ok: false, reason: 'still-on' }, 0]);
  });

  it('given anew isn’t taken back by the last withdrawal', async () => {
    await grantConsent(SLICE, device, session);
    failures.DELETE = [500];
    await withdrawConsent(SLICE, device, session);
    // Granting first finishes the pending withdrawal, deletion included, and only then records the
    // new act, dated after the known ones. Nothing is left to resume that could end it.
    expect(await grantConsent(SLICE, device, session)).toEqual({ ok: true });
    expect(await resumeWithdrawalFor(SLICE, device, session)).toBeNull();
    expect(await status()).toBe('on');
  });

  it('ended by two accounts is finished for each, also where an earlier release began it', async () => {
    const ben = { ...session, userId: 'ben' };
    await grantConsent(SLICE, device, session);
    // A bare user id is the older form of the stored value. The withdrawals of the other two must
    // be added without losing it.
    await device.kv.set(SLICE.latchKey, 'carl');
    failures.DELETE = [500, 500];
    for (const each of [session, ben]) await withdrawConsent(SLICE, device, each);
    for (const userId of ['ann', 'ben', 'carl']) {
      const who = { ...session, userId };
      expect(await resumeWithdrawalFor(SLICE, device, who), userId).toEqual({ ok: true });
      expect(await resumeWithdrawalFor(SLICE, device, who), userId).toBeNull();
    }
  });

  it('once ended leaves no record that counts as sent', async () => {
    const mark = { id: 'm', name: 'Reef', lat: 1, lon: 2, note: 'dries', deletedAt: null };
    const synced = {
      createdAt: 1,
      updatedAt: 1,
      rev: 3,
      deviceId: 'd',
      syncedRev: 3,
      editedRev: null,
      past: [],
    };
    await waypointStore(device).put('ann', { ...mark, ...synced });
    // Nothing was granted, so no act is posted, but the deletion and the forgetting still run. The
    // record keeps its content and its rev of 3; only the two sync fields change.
    await withdrawConsent(SLICE, device, session);
    expect(await waypointStore(device).get('ann', 'm')).toEqual({
      ...mark,
      ...synced,
      syncedRev: null,
      editedRev: 0,
    });
  });
});
