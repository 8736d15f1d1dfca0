-- What an account says about its boat's radio, so that the chart can tell her own signals from others'.
-- Only its owner sees and changes it.

create table public.profile_sync (
  user_id uuid primary key default auth.uid() references auth.users (id) on delete cascade,
  mmsi text
);

alter table public.profile_sync enable row level security;
revoke all on public.profile_sync from anon, authenticated;
grant select, insert, update, delete on public.profile_sync to authenticated;

create policy "own row only" on public.profile_sync
  for all to authenticated using (user_id = (select auth.uid())) with check (user_id = (select auth.uid()));
