import { randomUUID } from 'node:crypto';
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTrial } from './trial.ts';

/** A device's own road to the procedures that write marks. */
const SCHEMA = `
  create function public.plant_mark(p_name text) returns void
    language sql security definer set search_path = '' as $$
    insert into public.waypoint values (auth.uid(), gen_random_uuid(), p_name, 1, 2, null, now(),
      '2000-01-01', null, 1, 'trial')
  $$;
  revoke execute on function public.plant_mark(text) from public, anon;
`;

let trial: Awaited<ReturnType<typeof startTrial>>;
let skipper: SupabaseClient;
let crew: SupabaseClient;
let skipperId: string;
let crewId: string;

const idOf = async (member: SupabaseClient) => (await member.auth.getUser()).data.user!.id;
const sql = (text: string, ...values: unknown[]) => trial.sql(text, ...values);

beforeAll(async () => {
  trial = await startTrial(SCHEMA);
  skipper = await trial.member('skipper@example.com');
  crew = await trial.member('crew@example.com');
  [skipperId, crewId] = [await idOf(skipper), await idOf(crew)];
});
afterAll(() => trial.end());

const decide = (member: SupabaseClient, kind: string, granted: boolean, occurred_at = new Date()) =>
  member.from('consent_event').insert({ id: randomUUID(), kind, granted, occurred_at });

it('takes what a device sends only while its owner’s last word is a grant', async () => {
  const plant = async (p_name: string) => {
    const { error } = await crew.rpc('plant_mark', { p_name });
    return error && [error.code, error.message];
  };
  const refusal = ['42501', 'There is no consent to keep this on the account'];
  const setting = (value: string, updated_at: string, device_id = 'a') =>
    crew
      .from('user_setting')
      .upsert({ user_id: crewId, key: 'theme', value, updated_at, device_id });
  expect(await plant('Reef')).toEqual(refusal);
  expect((await setting('day', '2026-01-02')).error?.code).toBe('42501');
  await decide(crew, 'waypoint_sync', true);
  await decide(crew, 'settings_sync', true);
  expect(await plant('Reef')).toBeNull();
  // Direct writing is not for clients, and the backend's clock counts.
  const { data } = await crew.from('waypoint').select();
  expect(data).toMatchObject([{ name: 'Reef', user_id: crewId }]);
  expect(Date.now() - Date.parse(data![0].updated_at)).toBeLessThan(600_000);
  expect((await crew.from('waypoint').insert(data!)).error?.code).toBe('42501');
  expect((await skipper.from('waypoint').select()).data).toEqual([]);

  // Two devices send at once: the later choice stays, whichever comes last.
  for (const [value, time, device] of [
    ['dusk', '2026-01-02', 'a'],
    ['day', '2026-01-01', 'z'],
    ['night', '2026-01-02', 'b'],
    ['dusk', '2026-01-02', 'a'],
  ] as const) {
    expect((await setting(value, time, device)).error).toBeNull();
  }
  expect((await crew.from('user_setting').select('value')).data).toEqual([{ value: 'night' }]);

  // Withdrawn with the same time as the grant: the withdrawal counts.
  const [{ occurred_at } = {}] = await sql(
    `select occurred_at from consent_event where user_id = $1 and kind = 'waypoint_sync'`,
    crewId,
  );
  await decide(crew, 'waypoint_sync', false, new Date(String(occurred_at)));
  expect(await plant('Wreck')).toEqual(refusal);
});

it('lets nobody write marks and routes for somebody else, or past a newer version', async () => {
  const owner = await trial.member('owner@example.com');
  const user_id = await idOf(owner);
  const now = new Date().toISOString();
  const common = { id: randomUUID(), user_id, name: 'Reef', created_at: now, updated_at: now };
  const row = { ...common, deleted_at: null, rev: 2, device_id: 'd', expected_rev: null };
  const kinds = [
    ['waypoint', 'push_waypoints_if_unchanged', { lat: 1, lon: 2, note: null }],
    ['route', 'push_routes_if_unchanged', { waypoint_ids: [] }],
  ] as const;
  for (const [table, procedure, content] of kinds) {
    const push = async (member: SupabaseClient, change: object = {}) => {
      const p_rows = [{ ...row, ...content, ...change }];
      const { data, error } = await member.rpc(procedure, { p_rows });
      return error ? error.code : data[0].outcome;
    };
    expect(await push(owner)).toBe('42501');
    await decide(owner, `${table}_sync`, true);
    await decide(crew, `${table}_sync`, true);
    expect([await push(crew), await push(trial.client())]).toEqual(['42501', '42501']);
    expect(await push(owner)).toBe('applied');
    expect(await push(owner, { rev: 9, expected_rev: 1 })).toBe('stale');
    expect(await push(owner, { rev: 2, expected_rev: 2 })).toBe('stale');
    expect(await push(owner, { rev: 3, expected_rev: 2 })).toBe('applied');
    expect(await push(owner, { id: randomUUID(), expected_rev: 4 })).toBe('absent');
    expect(await push(owner, { expected_rev: undefined })).toBe('22023');
    // A device that doesn't know a new column leaves it as it is.
    await sql(`alter table ${table} add column stars integer not null default 3`);
    const starred = { id: randomUUID(), user_id };
    expect(await push(owner, { ...starred, stars: undefined })).toBe('applied');
    expect(await push(owner, { ...starred, stars: 5, rev: 3, expected_rev: 2 })).toBe('applied');
    expect(await push(owner, { ...starred, rev: 4, expected_rev: 3 })).toBe('applied');
    const stars = await sql(
      `select stars from ${table} where user_id = $1 order by stars`,
      user_id,
    );
    expect(stars).toEqual([{ stars: 3 }, { stars: 5 }]);
    await owner.from(table).delete().eq('id', starred.id);
    await sql(`alter table ${table} drop column stars`);
    const huge = { ...row, ...content, id: randomUUID(), device_id: 'd'.repeat(5_000_000) };
    const both = [huge, { ...row, ...content, id: randomUUID() }];
    const { data: answers } = await owner.rpc(procedure, { p_rows: both });
    expect(answers.map(({ outcome }: { outcome: string }) => outcome)).toEqual([
      'refused',
      'applied',
    ]);
    await owner.from(table).delete().eq('id', both[1]!.id);
    expect((await crew.from(table).select().eq('user_id', user_id)).data).toEqual([]);
    expect((await trial.client().from(table).select()).error?.code).toBe('42501');
    await crew.from(table).delete().eq('user_id', user_id);
    expect((await owner.from(table).select('rev')).data).toEqual([{ rev: 3 }]);
  }
});

it('lets the crew answer, either side end, and nobody begin again', async () => {
  const states: unknown[] = [];
  const put = async (member: SupabaseClient, state: string) => {
    const { error } = await member
      .from('crew_connection')
      .update({ state, responded_at: new Date() })
      .eq('skipper_id', skipperId);
    expect(error).toBeNull();
    const links = await sql('select state from crew_connection order by connected_at desc');
    states.push(links[0]?.state);
  };
  const connect = () =>
    sql('insert into crew_connection (skipper_id, crew_id) values ($1, $2)', skipperId, crewId);
  await connect();
  await put(skipper, 'accepted');
  await put(crew, 'accepted');
  await put(skipper, 'declined');
  const [passage] = await sql('insert into passage (user_id) values ($1) returning id', skipperId);
  await sql('insert into passage_crew values ($1, $2, $3)', passage!.id, skipperId, crewId);
  expect((await crew.from('passage_crew').select()).data).toHaveLength(1);
  await put(skipper, 'withdrawn');
  await put(crew, 'accepted');
  expect(states).toEqual(['pending', 'accepted', 'accepted', 'withdrawn', 'withdrawn']);
  expect(await sql('select from passage_crew')).toEqual([]);
  expect(
    (await crew.from('crew_connection').select('accepted_at').single()).data?.accepted_at,
  ).toBeTruthy();
  const stolen = await crew
    .from('crew_connection')
    .update({ crew_label: 'Me' })
    .eq('crew_id', crewId);
  expect(stolen.error?.code).toBe('42501');

  // A yes on one device, then a no on another that hadn't heard of it: the later word counts.
  await connect();
  await put(crew, 'accepted');
  await put(crew, 'declined');
  expect(states.slice(-2)).toEqual(['accepted', 'withdrawn']);
});

/** How many rows of each table name this account. */
async function tracesOf(userId: string): Promise<Record<string, number>> {
  const tables = await sql(`select format('%I.%I', table_schema, table_name) as name
    from information_schema.tables
    where table_schema in ('public', 'auth', 'storage') and table_type = 'BASE TABLE'`);
  const traces: Record<string, number> = {};
  for (const { name } of tables) {
    const rows = await sql(`select from ${name} t where position($1 in t::text) > 0`, userId);
    if (rows.length > 0) traces[String(name)] = rows.length;
  }
  return traces;
}

it('takes no larger and no more photographs than anybody needs, and nothing else', async () => {
  await sql(`create function put_photograph(owner text, about jsonb) returns text
    language plpgsql as $$ begin
      perform set_config('request.jwt.claims', jsonb_build_object('sub', owner)::text, true);
      set local role authenticated;
      insert into storage.objects (bucket_id, name, metadata)
        values ('maintenance-photos', owner || '/new/' || gen_random_uuid(), about);
      return 'taken';
    exception when others then return sqlerrm;
    end $$`);
  const put = async (size: number, mimetype = 'image/jpeg') => {
    const about = JSON.stringify({ size, mimetype });
    const [answer] = await sql('select put_photograph($1, $2::jsonb) as said', crewId, about);
    return answer?.said;
  };
  expect(await put(8_000_000)).toBe('taken');
  expect(await put(80_000_000)).toMatch('maximum allowed size');
  expect(await put(8_000, 'video/mp4')).toMatch('not supported');
  await sql(
    `insert into storage.objects (bucket_id, name)
     select 'maintenance-photos', $1 || '/old/' || n from generate_series(1, 4999) n`,
    crewId,
  );
  expect(await put(8_000)).toMatch('row-level security');
  await sql(`delete from storage.objects where name like '%/old/%' or name like '%/new/%'`);
  await sql('drop function put_photograph');
});

it('deletes an account with everything that is held for it, and nothing of anybody else', async () => {
  const leaver = await trial.member('leaver@example.com');
  const id = await idOf(leaver);
  for (const owner of [id, crewId]) {
    await sql(
      `insert into storage.objects (bucket_id, name)
       select 'maintenance-photos', $1 || '/entry/' || n || '.jpg' from generate_series(1, 130) n`,
      owner,
    );
    await sql('insert into maintenance_entry (user_id) values ($1)', owner);
  }
  const photographs = (member: SupabaseClient, folder: string) =>
    member.storage.from('maintenance-photos').list(folder);
  expect((await photographs(leaver, id)).data).toMatchObject([{ name: 'entry', id: null }]);
  expect((await photographs(leaver, `${id}/entry`)).data).toHaveLength(100);
  expect((await photographs(leaver, crewId)).data).toEqual([]);
  const stolen = await leaver.storage.from('maintenance-photos').remove([`${crewId}/entry/1.jpg`]);
  expect(stolen.data).toEqual([]);
  const removed = await leaver.storage.from('maintenance-photos').remove([`${id}/entry/1.jpg`]);
  expect(removed.data).toHaveLength(1);

  const token = 'ABCDEFGH01234567';
  const invite = { id: randomUUID(), token, kind: 'crew' };
  expect((await skipper.from('crew_invite').insert(invite)).error).toBeNull();
  await sql('update crew_invite set claimed_at = now(), claimed_by = $1', id);
  await sql('insert into crew_connection (skipper_id, crew_id) values ($1, $2)', skipperId, id);
  expect((await skipper.from('crew_invite').select('claimed_by')).error?.code).toBe('42501');

  const before = await tracesOf(crewId);
  expect(before).toMatchObject({ 'storage.objects': 130, 'public.maintenance_entry': 1 });
  const { access_token } = (await leaver.auth.getSession()).data.session!;
  const ask = async () => {
    const headers = { authorization: `Bearer ${access_token}`, apikey: trial.anonKey };
    const path = `${trial.url}/functions/v1/delete-account`;
    const answer = await fetch(path, { method: 'POST', headers });
    const user = await fetch(`${trial.url}/auth/v1/user`, { headers });
    return [answer.status, await answer.json(), ((await user.json()) as { code: string }).code];
  };
  expect(await ask()).toEqual([200, { deleted: true, photos_removed: 129 }, 'user_not_found']);
  // Whoever never heard the answer can learn that it is done.
  expect(await ask()).toMatchObject([401, {}, 'user_not_found']);
  expect(await tracesOf(id)).toEqual({});
  expect(await tracesOf(crewId)).toEqual(before);
  const left = await skipper.from('crew_invite').select('revoked_at').single();
  expect(left.data?.revoked_at).toBeTruthy();
});

it('lets neither another account nor a visitor read, change or plant anything', async () => {
  await sql(
    `insert into consent_event (id, user_id, kind, granted, occurred_at)
     select gen_random_uuid(), $1, kind, true, now()
     from unnest(array['waypoint_sync', 'route_sync', 'settings_sync']) kind`,
    skipperId,
  );
  for (const row of [
    `waypoint values ($1, gen_random_uuid(), 'Reef', 1, 2, 'x', now(), now(), null, 1, 'a')`,
    `route values ($1, gen_random_uuid(), 'Home', '{}', now(), now(), null, 1, 'a')`,
    `user_setting values ($1, 'theme', '"day"', now(), 'a')`,
    `profile_sync values ($1, '211000000')`,
    `passage (user_id) values ($1)`,
  ]) {
    await sql(`insert into ${row}`, skipperId);
  }
  // Every table that names accounts, with the column that names the first of them.
  const tables = (await sql(`select conrelid::regclass::text as name, min(attname) as owner
    from pg_constraint join pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where confrelid = 'auth.users'::regclass and connamespace = 'public'::regnamespace
      and attname <> 'claimed_by' and attname <> 'crew_id' and attname <> 'crew_user_id'
    group by conrelid`)) as { name: string; owner: string }[];
  const everything = () =>
    Promise.all(tables.map(({ name }) => sql(`select t::text as row from ${name} t order by 1`)));

  const stranger = await trial.member('stranger@example.com');
  const visitor = trial.client();
  const before = await everything();
  const allowed: string[] = [];
  for (const outsider of [stranger, visitor]) {
    for (const { name, owner } of tables) {
      const { data: read } = await outsider.from(name).select();
      if (JSON.stringify(read ?? []).includes(skipperId)) allowed.push(`read ${name}`);
      const [own] = await sql(`select * from ${name} where ${owner} = $1 limit 1`, skipperId);
      for (const column of Object.keys(own ?? {})) {
        await outsider
          .from(name)
          .update({ [column]: null })
          .eq(owner, skipperId);
      }
      await outsider.from(name).delete().eq(owner, skipperId);
      const { error } = await outsider.from(name).insert({ ...own, [owner]: skipperId });
      if (error?.code !== '42501') allowed.push(`plant ${name}`);
    }
    for (const [table, procedure] of [
      ['waypoint', 'push_waypoints_if_unchanged'],
      ['route', 'push_routes_if_unchanged'],
    ] as const) {
      const [own] = await sql(`select * from ${table} where user_id = $1`, skipperId);
      const p_rows = [{ ...own, name: 'Taken', rev: 2, expected_rev: 1 }];
      const { error } = await outsider.rpc(procedure, { p_rows });
      if (error?.code !== '42501') allowed.push(procedure);
    }
    const asked = { in_user: skipperId, in_kind: 'settings_sync' };
    if ((await outsider.rpc('has_granted', asked)).data === true) allowed.push('has_granted');
  }
  expect(allowed).toEqual([]);
  expect(await everything()).toEqual(before);
  expect(before.filter((rows) => rows.length > 0).length).toBeGreaterThan(8);

  const procedures = await sql(`select proname from pg_proc
    where pronamespace = 'public'::regnamespace and has_function_privilege('anon', oid, 'execute')`);
  expect(procedures).toEqual([{ proname: 'nearest_tide_bundle' }]);
});
