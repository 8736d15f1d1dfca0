-- What an account keeps the same on all its devices. A kind is taken only while its owner's last word
-- on it is a grant: a device that asked before another one withdrew brings nothing back.

create function public.has_granted(in_user uuid, in_kind text) returns boolean
  language sql stable set search_path = '' as $$
  select coalesce((
    select granted from public.consent_event
    where user_id = in_user and kind = in_kind
    order by occurred_at desc, granted, id desc
    limit 1
  ), false)
$$;
revoke execute on function public.has_granted(uuid, text) from public, anon;
grant execute on function public.has_granted(uuid, text) to authenticated;

-- A decision waits for the writes that have asked about the one before it.
create function public.settle_writes() returns trigger
  language plpgsql set search_path = '' as $$
begin
  perform pg_advisory_xact_lock(hashtextextended(new.user_id::text, 0));
  return new;
end
$$;
revoke execute on function public.settle_writes() from public, anon, authenticated;

create trigger settle_writes before insert on public.consent_event
  for each row execute function public.settle_writes();

-- Takes the kind of consent as its argument.
create function public.need_consent() returns trigger
  language plpgsql set search_path = '' as $$
begin
  perform pg_advisory_xact_lock_shared(hashtextextended(new.user_id::text, 0));
  if not public.has_granted(new.user_id, tg_argv[0]) then
    raise insufficient_privilege using message = 'There is no consent to keep this on the account';
  end if;
  return new;
end
$$;
revoke execute on function public.need_consent() from public, anon, authenticated;

-- Other devices read on from the last time they saw, so the clock is the database's own.
create function public.stamp_row() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.updated_at := clock_timestamp();
  return new;
end
$$;
revoke execute on function public.stamp_row() from public, anon, authenticated;

-- Marks and routes are written by procedures that compare revisions, and by nothing else.

create table public.waypoint (
  user_id uuid not null references auth.users (id) on delete cascade,
  id uuid not null,
  name text not null check (char_length(name) between 1 and 60),
  lat double precision not null check (lat between -90 and 90),
  lon double precision not null check (lon between -180 and 180),
  note text check (char_length(note) <= 500),
  created_at timestamptz not null,
  updated_at timestamptz not null,
  deleted_at timestamptz,
  rev bigint not null check (rev > 0),
  device_id text not null,
  primary key (user_id, id)
);
create index waypoint_by_time on public.waypoint (user_id, updated_at, id);

create table public.route (
  user_id uuid not null references auth.users (id) on delete cascade,
  id uuid not null,
  name text not null check (char_length(name) between 1 and 60),
  waypoint_ids text[] not null check (cardinality(waypoint_ids) <= 100),
  created_at timestamptz not null,
  updated_at timestamptz not null,
  deleted_at timestamptz,
  rev bigint not null check (rev > 0),
  device_id text not null,
  primary key (user_id, id)
);
create index route_by_time on public.route (user_id, updated_at, id);

create trigger need_consent before insert or update on public.waypoint
  for each row execute function public.need_consent('waypoint_sync');
create trigger need_consent before insert or update on public.route
  for each row execute function public.need_consent('route_sync');
create trigger stamp_row before insert or update on public.waypoint
  for each row execute function public.stamp_row();
create trigger stamp_row before insert or update on public.route
  for each row execute function public.stamp_row();

alter table public.waypoint enable row level security;
alter table public.route enable row level security;
revoke all on public.waypoint, public.route from anon, authenticated;
grant select, delete on public.waypoint, public.route to authenticated;

create policy "own marks are read" on public.waypoint
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own marks are deleted" on public.waypoint
  for delete to authenticated using (user_id = (select auth.uid()));
create policy "own routes are read" on public.route
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own routes are deleted" on public.route
  for delete to authenticated using (user_id = (select auth.uid()));

-- Settings carry the time of the choice itself: two devices may send theirs at the same moment, in
-- either order, and the later choice stays.

create table public.user_setting (
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  key text not null,
  value jsonb,
  updated_at timestamptz not null,
  device_id text,
  primary key (user_id, key)
);

create function public.keep_later_choice() returns trigger
  language plpgsql set search_path = '' as $$
begin
  if (new.updated_at, coalesce(new.device_id, '') collate "C")
    < (old.updated_at, coalesce(old.device_id, '') collate "C") then
    return null;
  end if;
  return new;
end
$$;
revoke execute on function public.keep_later_choice() from public, anon, authenticated;

create trigger keep_later_choice before update on public.user_setting
  for each row execute function public.keep_later_choice();
create trigger need_consent before insert or update on public.user_setting
  for each row execute function public.need_consent('settings_sync');

alter table public.user_setting enable row level security;
revoke all on public.user_setting from anon, authenticated;
grant select, insert, update, delete on public.user_setting to authenticated;

create policy "own settings only" on public.user_setting
  for all to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
