import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTrial } from './trial.ts';

let trial: Awaited<ReturnType<typeof startTrial>>;
let skipper: SupabaseClient;
let crew: SupabaseClient;
let other: SupabaseClient;
let skipperId: string;

beforeAll(async () => {
  trial = await startTrial();
  skipper = await trial.member('skipper@example.com');
  crew = await trial.member('crew@example.com');
  other = await trial.member('other@example.com');
  skipperId = (await skipper.auth.getUser()).data.user!.id;
  await trial.sql(
    `update auth.users set raw_user_meta_data = '{"full_name": " ", "name": "Ann"}'
     where email = 'skipper@example.com'`,
  );
  await trial.sql(
    `update auth.users set raw_user_meta_data = '{"full_name": "Crew@example.com"}'
     where email = 'crew@example.com'`,
  );
});
afterAll(() => trial.end());

const DAY_MS = 86_400_000;
let minted = 0;
/** An invitation as a boat makes it whose clock is years behind. */
async function invite(kind: 'crew' | 'referral', days = 14): Promise<string> {
  minted += 1;
  const token = `TESTTESTTEST${String(minted).padStart(4, '0')}`;
  const created = Date.parse('2015-01-01');
  const { error } = await skipper.from('crew_invite').insert({
    id: randomUUID(),
    user_id: skipperId,
    token,
    kind,
    created_at: new Date(created),
    expires_at: kind === 'crew' ? new Date(created + days * DAY_MS) : null,
  });
  expect(error).toBeNull();
  return token;
}
const cancel = (token: string) =>
  skipper.from('crew_invite').update({ revoked_at: new Date() }).eq('token', token);

async function claim(member: SupabaseClient, p_token: string) {
  const { data, error } = await member.rpc('claim_crew_invite', { p_token });
  expect(error).toBeNull();
  expect(data).toHaveLength(1);
  return data[0] as { outcome: string; connection_id: string | null; skipper_label: string | null };
}
const outcome = async (member: SupabaseClient, token: string) =>
  (await claim(member, token)).outcome;

it('connects whoever claims an invitation first, once, and spends nothing otherwise', async () => {
  const first = await invite('crew');
  const spare = await invite('crew');
  expect(await outcome(crew, 'NOSUCHTOKEN00000')).toBe('unknown');
  expect(await outcome(skipper, first)).toBe('own_invite');
  const claims = await Promise.all([claim(crew, first), claim(crew, spare)]);
  expect(claims.map((each) => each.outcome).sort()).toEqual([
    'already_connected',
    'invitation_created',
  ]);
  expect(claims[0]?.connection_id).toBe(claims[1]?.connection_id);
  expect(claims.map((each) => each.skipper_label)).toEqual(['Ann', 'Ann']);
  const { data } = await crew.from('crew_connection').select().single();
  expect(data).toMatchObject({ state: 'pending', skipper_label: 'Ann', crew_label: null });

  // The one that wasn't spent still connects somebody else; both are then used.
  const outcomes = [await outcome(other, first), await outcome(other, spare)];
  expect(outcomes.sort()).toEqual(['already_used', 'invitation_created']);

  // After an end the old invitation names nobody any more, and a new one makes a new link.
  const spent = claims[0]?.outcome === 'invitation_created' ? first : spare;
  await crew.from('crew_connection').update({ state: 'declined' }).eq('id', data.id);
  expect(await claim(crew, spent)).toMatchObject({ outcome: 'already_used', skipper_label: null });
  await cancel(spent);
  expect(await outcome(crew, spent)).toBe('revoked');
  const again = await claim(crew, await invite('crew'));
  expect(again.outcome).toBe('invitation_created');
  expect(again.connection_id).not.toBe(data.id);
});

it('takes the request back with an invitation that the wrong person has opened', async () => {
  const stranger = await trial.member('stranger@example.com');
  const links = () => stranger.from('crew_connection').select('state, skipper_label');
  const token = await invite('crew');
  await claim(stranger, token);
  await cancel(token);
  await stranger.from('crew_connection').update({ state: 'accepted' }).eq('state', 'pending');
  expect((await links()).data).toEqual([{ state: 'withdrawn', skipper_label: null }]);
});

it('takes back the requests of invitations that were cancelled by an older release', async () => {
  const wrong = await trial.member('wrong@example.com');
  const right = await trial.member('right@example.com');
  const token = await invite('crew');
  await claim(wrong, token);
  await claim(right, await invite('crew'));
  await trial.sql('alter table crew_invite disable trigger cancel_crew_request');
  await cancel(token);
  await trial.sql('alter table crew_invite enable trigger cancel_crew_request');
  const upgrade = new URL('./schema/087_earlier_cancelled_requests.sql', import.meta.url);
  await trial.sql(await readFile(upgrade, 'utf8'));
  const states = [wrong, right].map((each) => each.from('crew_connection').select('state'));
  const [taken, kept] = await Promise.all(states);
  expect([taken?.data, kept?.data]).toEqual([[{ state: 'withdrawn' }], [{ state: 'pending' }]]);
});

it('names the crew to the skipper after the yes, and nobody after an end', async () => {
  const mate = await trial.member('mate@example.com');
  await trial.sql(
    `update auth.users set raw_user_meta_data = '{"name": "Mo"}' where email = 'mate@example.com'`,
  );
  const names = async (state: string) => {
    if (state !== 'pending')
      await mate.from('crew_connection').update({ state }).in('state', ['pending', 'accepted']);
    const { data } = await mate.from('crew_connection').select('state, skipper_label, crew_label');
    return data?.find((link) => link.state === state);
  };
  await claim(mate, await invite('crew'));
  expect(await names('pending')).toMatchObject({ skipper_label: 'Ann', crew_label: null });
  expect(await names('accepted')).toMatchObject({ skipper_label: 'Ann', crew_label: 'Mo' });
  expect(await names('withdrawn')).toMatchObject({ skipper_label: null, crew_label: null });
  await claim(mate, await invite('crew'));
  expect(await names('declined')).toMatchObject({ skipper_label: null, crew_label: null });
});

it('gives the code of an invitation to nobody else, also after its account is gone', async () => {
  const token = await invite('crew');
  const take = async (member: SupabaseClient, code: string) => {
    const row = { id: randomUUID(), token: code, kind: 'crew', created_at: new Date() };
    return (await member.from('crew_invite').insert(row)).error?.code;
  };
  await skipper.from('crew_invite').delete().eq('token', token);
  expect(await take(other, token)).toBe('23505');
  const left = 'G0NEAWAY00000000';
  expect(await take(await trial.member('gone@example.com'), left)).toBeUndefined();
  await trial.sql(`delete from auth.users where email = 'gone@example.com'`);
  expect([await outcome(crew, left), await take(other, left)]).toEqual(['unknown', '23505']);
});

it('takes no more invitations than an account can need', async () => {
  const flood = await trial.member('flood@example.com');
  const rows = Array.from({ length: 1_001 }, (_, index) => ({
    id: randomUUID(),
    token: `F100D${String(index).padStart(11, '0')}`,
    kind: 'crew',
    created_at: new Date(),
  }));
  expect((await flood.from('crew_invite').insert(rows)).error?.code).toBe('23514');
  expect((await flood.from('crew_invite').insert(rows.slice(1))).error).toBeNull();
  expect((await flood.from('crew_invite').insert(rows[0]!)).error?.code).toBe('23514');
  // Nor the codes of rows that are left out.
  const codes = async () =>
    (await trial.sql('select count(*)::int from crew_code_taken'))[0]?.count;
  const taken = await codes();
  const known = rows.map((row) => ({
    ...row,
    id: rows[1]!.id,
    token: row.token.replace('F', 'E'),
  }));
  const ignored = await flood.from('crew_invite').upsert(known, { ignoreDuplicates: true });
  expect([ignored.error, await codes()]).toEqual([null, taken]);
  // Nor made and deleted in turn: the digests of their codes stay.
  await flood.from('crew_invite').delete().eq('kind', 'crew');
  expect(
    (await flood.from('crew_invite').insert({ ...rows[0]!, token: '0'.repeat(16) })).error,
  ).toBeNull();
  await trial.sql('update crew_invite_count set made = 20000 where made = 1001');
  expect(
    (await flood.from('crew_invite').insert({ ...rows[1]!, token: '1'.repeat(16) })).error?.code,
  ).toBe('23514');
});

it('tells a cancelled and a lapsed invitation, and counts an arrival once', async () => {
  const late = await trial.member('late@example.com');
  const cancelled = await invite('crew');
  await cancel(cancelled);
  expect(await outcome(late, cancelled)).toBe('revoked');
  expect(await outcome(late, await invite('crew', 0))).toBe('expired');
  expect((await late.from('crew_connection').select()).data).toEqual([]);

  const links = [await invite('referral'), await invite('referral')] as const;
  for (const [member, link, credited] of [
    [late, links[0], true],
    [late, links[1], false],
    [other, links[0], true],
  ] as const) {
    expect(await claim(member, link)).toEqual({
      outcome: 'referral_recorded',
      referral_credited: credited,
      connection_id: null,
      skipper_label: null,
    });
  }
  expect((await skipper.from('crew_stats').select('referrals')).data).toEqual([{ referrals: 2 }]);
  await late.from('crew_stats').delete().gte('referrals', 0);
  expect(await claim(late, links[0])).toMatchObject({ referral_credited: false });
  await cancel(links[0]);
  expect(await outcome(crew, links[0])).toBe('revoked');
});
