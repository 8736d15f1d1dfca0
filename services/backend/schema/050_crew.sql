-- Who sails with whom. A skipper makes an invitation; claiming it makes a connection, which counts
-- once the crew has agreed.

create table public.crew_invite (
  id uuid primary key,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  token text not null unique check (token ~ '^[0-9A-HJKMNP-TV-Z]{16}$'),
  kind text not null check (kind in ('crew', 'referral')),
  created_at timestamptz not null default now(),
  expires_at timestamptz,
  claimed_at timestamptz,
  revoked_at timestamptz,
  -- Whose claim used it up. No client reads this.
  claimed_by uuid references auth.users (id) on delete set null
);
create index crew_invite_of_user on public.crew_invite (user_id, created_at);
create index crew_invite_claimed_by on public.crew_invite (claimed_by);

alter table public.crew_invite enable row level security;
revoke all on public.crew_invite from anon, authenticated;
grant select (id, user_id, token, kind, created_at, expires_at, claimed_at, revoked_at),
  insert (id, user_id, token, kind, created_at, expires_at),
  update (revoked_at),
  delete
  on public.crew_invite to authenticated;

create policy "own invitations only" on public.crew_invite
  for all to authenticated
  using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));

-- Rows are made by the claim of an invitation alone.
create table public.crew_connection (
  id uuid primary key default gen_random_uuid(),
  skipper_id uuid not null references auth.users (id) on delete cascade,
  crew_id uuid not null references auth.users (id) on delete cascade,
  skipper_label text,
  crew_label text,
  state text not null default 'pending'
    check (state in ('pending', 'accepted', 'declined', 'withdrawn')),
  connected_at timestamptz not null default now(),
  responded_at timestamptz,
  accepted_at timestamptz,
  check (skipper_id <> crew_id)
);
create index crew_connection_of_crew on public.crew_connection (crew_id, connected_at);
create unique index one_living_crew_connection on public.crew_connection (skipper_id, crew_id)
  where state in ('pending', 'accepted');

alter table public.crew_connection enable row level security;
revoke all on public.crew_connection from anon, authenticated;
grant select, update (state, responded_at), delete on public.crew_connection to authenticated;

create policy "both sides only" on public.crew_connection
  for all to authenticated
  using ((select auth.uid()) in (skipper_id, crew_id))
  with check ((select auth.uid()) in (skipper_id, crew_id));

-- The crew answers while the request is pending, either side ends the link, and an end is final. Any
-- other change leaves the row as it is, without an error: it would stop the answers queued behind it.
create function public.answer_crew_request() returns trigger
  language plpgsql set search_path = '' as $$
declare
  is_answer boolean := old.state = 'pending' and new.state in ('accepted', 'declined')
    and auth.uid() = old.crew_id;
  is_end boolean := old.state in ('pending', 'accepted') and new.state = 'withdrawn';
begin
  if not (is_answer or is_end) then return null; end if;
  if new.state = 'accepted' then new.accepted_at := now(); end if;
  return new;
end
$$;
revoke execute on function public.answer_crew_request() from public, anon, authenticated;

create trigger answer_crew_request before update on public.crew_connection
  for each row execute function public.answer_crew_request();

-- Whoever is no longer crew is no longer named in the skipper's passages.
create function public.end_crew_connection() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  delete from public.passage_crew
    where user_id = old.skipper_id and crew_user_id = old.crew_id;
  return null;
end
$$;
revoke execute on function public.end_crew_connection() from public, anon, authenticated;

create trigger end_crew_connection after update on public.crew_connection
  for each row when (new.state in ('declined', 'withdrawn'))
  execute function public.end_crew_connection();

-- A deleted link also forgets whose claim made it.
create function public.forget_crew_connection() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  update public.crew_invite set claimed_by = null
    where user_id = old.skipper_id and claimed_by = old.crew_id;
  return null;
end
$$;
revoke execute on function public.forget_crew_connection() from public, anon, authenticated;

create trigger end_crew_connection_too after delete on public.crew_connection
  for each row when (old.state in ('pending', 'accepted'))
  execute function public.end_crew_connection();
create trigger forget_crew_connection after delete on public.crew_connection
  for each row execute function public.forget_crew_connection();

create table public.crew_stats (
  user_id uuid primary key references auth.users (id) on delete cascade,
  -- How many people came through this account's referral links.
  referrals integer not null default 0
);

alter table public.crew_stats enable row level security;
revoke all on public.crew_stats from anon, authenticated;
grant select, delete on public.crew_stats to authenticated;

create policy "own statistics are read" on public.crew_stats
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own statistics are deleted" on public.crew_stats
  for delete to authenticated using (user_id = (select auth.uid()));
