-- What the application for phones and tablets keeps on the account. It is written there; here its
-- owner can read it and delete it.

create table public.cruise (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  name text not null default '',
  notes text not null default '',
  created_at timestamptz not null default now()
);

create table public.passage (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  cruise_id uuid references public.cruise (id) on delete set null,
  started_at timestamptz not null default now(),
  ended_at timestamptz,
  notes text not null default ''
);

create table public.passage_track (
  passage_id uuid primary key references public.passage (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  points jsonb not null default '[]'
);

-- Who was aboard: user_id keeps the logbook, crew_user_id is named in it.
create table public.passage_crew (
  passage_id uuid not null references public.passage (id) on delete cascade,
  user_id uuid not null references auth.users (id) on delete cascade,
  crew_user_id uuid not null references auth.users (id) on delete cascade,
  primary key (passage_id, crew_user_id)
);

create table public.passage_share (
  passage_id uuid not null references public.passage (id) on delete cascade,
  recipient_user_id uuid not null references auth.users (id) on delete cascade,
  shared_at timestamptz not null default now(),
  primary key (passage_id, recipient_user_id)
);

create table public.route_share (
  id uuid primary key default gen_random_uuid(),
  sharer_user_id uuid not null references auth.users (id) on delete cascade,
  route_id uuid not null,
  shared_at timestamptz not null default now()
);

create table public.maintenance_entry (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  boat_name text not null default '',
  notes text not null default '',
  recorded_at timestamptz not null default now()
);

alter table public.cruise enable row level security;
alter table public.passage enable row level security;
alter table public.passage_track enable row level security;
alter table public.passage_crew enable row level security;
alter table public.passage_share enable row level security;
alter table public.route_share enable row level security;
alter table public.maintenance_entry enable row level security;

revoke all on public.cruise, public.passage, public.passage_track, public.passage_crew,
  public.passage_share, public.route_share, public.maintenance_entry from anon, authenticated;
grant select, delete on public.cruise, public.passage, public.passage_track, public.passage_crew,
  public.passage_share, public.route_share, public.maintenance_entry to authenticated;

-- A row that may be deleted must be readable too: a filter finds no others.
create policy "own cruises are read" on public.cruise
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own cruises are deleted" on public.cruise
  for delete to authenticated using (user_id = (select auth.uid()));
create policy "own passages are read" on public.passage
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own passages are deleted" on public.passage
  for delete to authenticated using (user_id = (select auth.uid()));
create policy "own tracks are read" on public.passage_track
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own tracks are deleted" on public.passage_track
  for delete to authenticated using (user_id = (select auth.uid()));
create policy "both sides read who was aboard" on public.passage_crew
  for select to authenticated using ((select auth.uid()) in (user_id, crew_user_id));
create policy "both sides delete who was aboard" on public.passage_crew
  for delete to authenticated using ((select auth.uid()) in (user_id, crew_user_id));
create policy "received passages are read" on public.passage_share
  for select to authenticated using (recipient_user_id = (select auth.uid()));
create policy "received passages are deleted" on public.passage_share
  for delete to authenticated using (recipient_user_id = (select auth.uid()));
create policy "routes given away are read" on public.route_share
  for select to authenticated using (sharer_user_id = (select auth.uid()));
create policy "routes given away are deleted" on public.route_share
  for delete to authenticated using (sharer_user_id = (select auth.uid()));
create policy "own maintenance is read" on public.maintenance_entry
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own maintenance is deleted" on public.maintenance_entry
  for delete to authenticated using (user_id = (select auth.uid()));

-- Photographs of maintenance lie in a folder named after their owner.
insert into storage.buckets (id, name, public)
  values ('maintenance-photos', 'maintenance-photos', false);

create policy "own maintenance photographs only" on storage.objects
  for all to authenticated
  using (
    bucket_id = 'maintenance-photos'
    and (storage.foldername(name))[1] = (select auth.uid())::text
  )
  with check (
    bucket_id = 'maintenance-photos'
    and (storage.foldername(name))[1] = (select auth.uid())::text
  );
