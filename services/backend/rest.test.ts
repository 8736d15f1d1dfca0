/*
 * Tests the table and procedure endpoints from outside, with Supabase clients and plain fetch
 * against one trial server. Two members, ann and bob, own separate rows that are written once
 * before the tests. The tests share this data and run in order, so a later one sees what an
 * earlier one renamed or left behind. Together they cover row ownership, filters, writes that must
 * succeed or fail whole, refused input and the wording of errors.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTrial } from './trial.ts';

/**
 * `user_id` defaults to the caller, so a row inserted without it satisfies the policy `own`.
 * `rename_marks` does not look at the owner itself; it relies on the row rules applying to whoever
 * calls it. Its `p_note` has a default, so calls may leave it out.
 */
const SCHEMA = `
  create table public.mark (
    id int primary key,
    user_id uuid not null default auth.uid(),
    name text not null,
    lat double precision,
    tags text[],
    extra jsonb,
    updated_at timestamptz not null default '2026-01-01T00:00:00Z'
  );
  alter table public.mark enable row level security;
  create policy own on public.mark to authenticated
    using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
  create table public.locked (id int primary key);
  alter table public.locked enable row level security;
  create function public.rename_marks(p_ids int[], p_name text, p_note text default null)
    returns setof public.mark language sql as
    $$ update public.mark set name = p_name where id = any (p_ids) returning * $$;
  create function public.count_marks() returns int language sql stable as
    $$ select count(*)::int from public.mark $$;
  create function public.fail_softly() returns void language plpgsql as
    $$ begin raise sqlstate 'PT418' using message = 'no tea', hint = 'ask later'; end $$;
`;

let trial: Awaited<ReturnType<typeof startTrial>>;
let ann: SupabaseClient;
let bob: SupabaseClient;
let annId: string;
let bobId: string;

beforeAll(async () => {
  trial = await startTrial(SCHEMA);
  ann = await trial.member('ann@example.com');
  bob = await trial.member('bob@example.com');
  // The ids are needed later to write rows and profiles in the name of the other member.
  annId = (await ann.auth.getUser()).data.user!.id;
  bobId = (await bob.auth.getUser()).data.user!.id;
  // The rows are chosen for edge cases: 2 and 3 share a time, so sorting needs a second key; 3 has
  // no latitude; the name of 2 holds a comma, quotes and brackets, which mean something in a
  // filter list; the name of 3 holds `_` and `%`, which mean something to `like`.
  const rows = [
    { id: 1, name: 'Harbour', lat: 42.36, updated_at: '2026-01-02T00:00:00.123456+00:00' },
    { id: 2, name: 'Reef, "outer" (N)', lat: 42.3, updated_at: '2026-01-03T00:00:00+00:00' },
    { id: 3, name: 'Bar_100%', lat: null, updated_at: '2026-01-03T00:00:00+00:00' },
  ];
  expect((await ann.from('mark').insert(rows)).error).toBeNull();
  // Row 9 is bob's, the one that ann's requests must neither show nor change.
  expect((await bob.from('mark').insert({ id: 9, name: 'Wreck' })).error).toBeNull();
});
afterAll(() => trial.end());

it('gives every account its own profile and no other', async () => {
  const own = await ann.from('profiles').select('*').single();
  expect(own.data).toMatchObject({ id: annId, email: 'ann@example.com', terms_accepted_at: null });
  const time = '2026-02-03T04:05:06.789Z';
  const agree = (id: string) =>
    ann.from('profiles').upsert({ id, non_solas_acknowledged_at: time }).select();
  const agreed = await agree(annId);
  // Compared as instants, because the same time may come back written differently.
  expect(Date.parse(agreed.data?.[0].non_solas_acknowledged_at)).toBe(Date.parse(time));

  // Reading or updating a foreign profile finds no row and gives no error, whereas writing one
  // with upsert is refused outright.
  expect((await ann.from('profiles').select().eq('id', bobId).maybeSingle()).data).toBeNull();
  expect((await agree(bobId)).error).toMatchObject({ code: '42501' });
  expect((await ann.from('profiles').update({ email: 'x' }).eq('id', bobId).select()).data).toEqual(
    [],
  );
  expect((await ann.from('profiles').delete().eq('id', annId)).error?.code).toBe('42501');
  expect((await bob.from('profiles').select('non_solas_acknowledged_at').single()).data).toEqual({
    non_solas_acknowledged_at: null,
  });
  // A client without a session gets 401 for the same code that gives a signed-in person 403.
  const stranger = await trial.client().from('profiles').select();
  expect(stranger).toMatchObject({ status: 401, error: { code: '42501' } });
});

it('holds the row rules in upserts, changes and procedures', async () => {
  // The new row names ann as owner and would pass on its own, but id 9 already exists and belongs
  // to bob, so the update half of the upsert is refused.
  const steal = { id: 9, name: 'Stolen', user_id: annId };
  expect((await ann.from('mark').upsert(steal)).error?.code).toBe('42501');
  expect((await ann.from('mark').insert({ id: 20, name: 'Gift', user_id: bobId })).status).toBe(
    403,
  );
  // The filter matches only bob's row, which ann cannot see, so nothing is deleted.
  expect((await ann.from('mark').delete().gte('id', 9).select()).data).toEqual([]);
  // Both ids are asked for, but only row 1 is visible to ann, so only that one is renamed and
  // returned.
  const renamed = await ann.rpc('rename_marks', { p_ids: [1, 9], p_name: 'Port' });
  expect(renamed.data).toMatchObject([{ id: 1, name: 'Port' }]);
  expect((await ann.rpc('count_marks')).data).toBe(3);
  expect((await bob.from('mark').select('id,name')).data).toEqual([{ id: 9, name: 'Wreck' }]);
  // Replaces the middle part of the key with claims that name bob and leaves the signature as it
  // was, so the two no longer match.
  const forged = trial.anonKey.replace(
    /\.[^.]+\./,
    `.${btoa(`{"role":"authenticated","sub":"${bobId}"}`)}.`,
  );
  const headers = { apikey: trial.anonKey, authorization: `Bearer ${forged}` };
  expect((await fetch(`${trial.url}/rest/v1/mark`, { headers })).status).toBe(401);
});

// Each case gives a query and the ids expected, in order. In the first, rows 2 and 3 tie on the
// later time, `id.asc` puts 2 first, and the limit drops row 1. `gt.42.3` leaves out row 2, which
// lies exactly on the bound, while `gte.42.3` would keep it. `%25` is an encoded percent sign.
it.each([
  ['order=updated_at.desc,id.asc&limit=2', [2, 3]],
  ['order=id&offset=1&limit=1', [2]],
  ['id=eq.2', [2]],
  ['lat=gt.42.3', [1]],
  ['lat=gte.42.3&id=lt.2', [1]],
  ['lat=is.null', [3]],
  ['lat=not.is.null&order=lat.desc.nullslast', [1, 2]],
  ['id=in.(1,3)', [1, 3]],
  ['name=like.*_100%25', [3]],
  ['name=eq.Reef, "outer" (N)', [2]],
  ['or=(name.eq."Reef, \\"outer\\" (N)",id.eq.3)', [2, 3]],
  // The next page after a row, when times may be equal.
  ['or=(updated_at.gt.2026-01-03T00:00:00Z,and(updated_at.eq.2026-01-03T00:00:00Z,id.gt.2))', [3]],
])('reads the rows of %s', async (query, ids) => {
  const { data } = await ann.auth.getSession();
  const headers = {
    apikey: trial.anonKey,
    authorization: `Bearer ${data.session?.access_token}`,
  };
  const answer = await fetch(`${trial.url}/rest/v1/mark?select=id&${query}`, { headers });
  expect(await answer.json()).toEqual(ids.map((id) => ({ id })));
});

it('writes what it was given, whole or not at all', async () => {
  // Commas and quotes inside array items, text beyond ASCII and a null inside JSON must come back
  // exactly as sent.
  const row = {
    id: 30,
    name: 'Päivä ⚓',
    lat: 0.1,
    tags: ['a,b', '"c"'],
    extra: { deep: [1, null] },
  };
  const written = await ann.from('mark').insert(row).select().single();
  expect(written.data).toMatchObject({ ...row, user_id: annId });
  // Row 30 exists and 31 does not, yet both pass in one request. Only the name is sent, so the
  // latitude 0.1 must survive, which is checked below.
  const merged = await ann.from('mark').upsert(
    [
      { id: 30, name: 'New name' },
      { id: 31, name: 'Second' },
    ],
    { onConflict: 'id' },
  );
  expect(merged).toMatchObject({ status: 201, error: null });
  const kept = [{ id: 30, name: 'Ignored' }];
  // With duplicates ignored, the existing row keeps its name instead of taking `Ignored`.
  await ann.from('mark').upsert(kept, { onConflict: 'id', ignoreDuplicates: true });
  expect((await ann.from('mark').select('name,lat').eq('id', 30).single()).data).toEqual({
    name: 'New name',
    lat: 0.1,
  });
  // Row 31 already exists, so the good row 32 must not stay either.
  const half = await ann.from('mark').insert([
    { id: 32, name: 'Good' },
    { id: 31, name: 'Twice' },
  ]);
  expect(half).toMatchObject({ status: 409, error: { code: '23505' } });
  // More rows than the caller expected: nothing of it stays.
  const both = await ann.from('mark').update({ name: 'Same' }).in('id', [30, 31]).select().single();
  expect(both).toMatchObject({ status: 406, error: { code: 'PGRST116' } });
  // Cleans up and proves the two failures above: row 32 is absent and no name became `Same`.
  expect((await ann.from('mark').delete().gte('id', 30).select('name')).data).toEqual([
    { name: 'New name' },
    { name: 'Second' },
  ]);
});

/**
 * Closes a quoted name, adds a second statement and comments out what follows.
 */
const INJECTION = '"; drop table mark; --';

// Most cases fail while the query is parsed. The value case is bound as a parameter instead, and
// it is the cast to the column's type that fails in the database, which also ends in 400.
it.each([
  ['select', { select: `id,(select 1)${INJECTION}` }],
  ['a column', { 'id"=1 or 1=1 --': 'eq.1' }],
  ['an operator', { id: '= 1 or 1=1 --.1' }],
  ['an inherited name', { id: 'constructor.1' }],
  ['a test of state', { id: 'is.null or true' }],
  ['order', { order: `id desc${INJECTION}` }],
  ['a direction', { order: 'id.asc; drop table mark' }],
  ['limit', { limit: '1; drop table mark' }],
  ['a value', { id: `eq.1${INJECTION}` }],
  ['a nested test', { or: '(id.eq.1,1=1)' }],
  ['endless nesting', { or: `${'(and'.repeat(50)}(id.eq.1)${')'.repeat(50)}` }],
  ['the hidden schema', { 'auth.users': 'eq.1' }],
])('refuses SQL in %s', async (_where, query) => {
  const url = `${trial.url}/rest/v1/mark?${new URLSearchParams(Object.entries(query))}`;
  const answer = await fetch(url, { headers: { apikey: trial.anonKey } });
  expect(answer.status).toBe(400);
  expect(await answer.json()).toMatchObject({
    code: expect.any(String),
    message: expect.any(String),
  });
});

it('refuses SQL in what a request writes and calls', async () => {
  // Promise.all keeps the order of the calls, so the codes below line up with them. `set_config`
  // exists in PostgreSQL but gets the same answer as an unknown name, since only the catalogue
  // counts.
  const codes = await Promise.all([
    ann.from('mark').insert({ id: 40, name: 'x', 'lat") values (1); --': 1 }),
    ann.from('mark').upsert({ id: 1, name: 'x' }, { onConflict: 'id) do nothing; --' }),
    ann
      .from('mark')
      .update({ [INJECTION]: 1 })
      .eq('id', 1),
    ann.from('users').select(),
    ann.from(`mark${INJECTION}`).select(),
    ann.rpc('set_config', { setting_name: 'role', new_value: 'postgres', is_local: true }),
    ann.rpc('rename_marks', { p_ids: [1], p_name: 'x', 'p_note" => 1) --': 1 }),
    ann.rpc('make_profile'),
  ]);
  expect(codes.map(({ error }) => error?.code)).toEqual([
    'PGRST204',
    '42703',
    'PGRST204',
    'PGRST205',
    'PGRST205',
    'PGRST202',
    'PGRST202',
    'PGRST202',
  ]);
  // As a value the same text is harmless: it is stored and found again unchanged.
  const name = `O'Brien${INJECTION}`;
  await ann.from('mark').update({ name }).eq('id', 1);
  expect((await ann.from('mark').select('id').eq('name', name)).data).toEqual([{ id: 1 }]);
});

it('says what was wrong in the words that the client reads', async () => {
  expect(await ann.rpc('fail_softly')).toMatchObject({
    status: 418,
    error: { code: 'PT418', message: 'no tea', hint: 'ask later' },
  });
  const every = await ann.from('mark').delete();
  expect(every.error?.message).toBe('DELETE requires a WHERE clause');
  const query = { headers: { apikey: 'wrong' } };
  expect((await fetch(`${trial.url}/rest/v1/mark`, query)).status).toBe(401);
  // Makes the trial server give this prepared answer on the path, to check that status and message
  // reach the client.
  await fetch(`${trial.url}/__control/fault`, {
    method: 'POST',
    body: JSON.stringify({ path: '/rest/v1/mark', status: 503, body: { message: 'busy' } }),
  });
  expect(await ann.from('mark').insert({ id: 50, name: 'x' })).toMatchObject({
    status: 503,
    error: { message: 'busy' },
  });
});
