-- What had no end yet: invitations made and deleted in turn, and photographs. Each limit is far above what
-- anybody needs.

-- How many invitations an account has ever made; the digests of their codes have no owner.
create table public.crew_invite_count (
  user_id uuid primary key references auth.users (id) on delete cascade,
  made integer not null check (made <= 20000)
);
alter table public.crew_invite_count enable row level security;
revoke all on public.crew_invite_count from anon, authenticated;
insert into public.crew_invite_count
  select user_id, count(*) from public.crew_invite group by user_id;

create function public.count_crew_invites() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.crew_invite_count as counted
    select user_id, count(*) from added group by user_id
    on conflict (user_id) do update set made = counted.made + excluded.made;
  return null;
end
$$;
revoke execute on function public.count_crew_invites() from public, anon, authenticated;

create trigger count_crew_invites after insert on public.crew_invite
  referencing new table as added
  for each statement execute function public.count_crew_invites();

update storage.buckets set file_size_limit = 25000000, allowed_mime_types = '{image/*}'
  where id = 'maintenance-photos';

-- Asked past the row rules, which can't ask their own table.
create function public.has_room_for_photograph() returns boolean
  language sql stable security definer set search_path = '' as $$
  select not exists (
    select from storage.objects
      where bucket_id = 'maintenance-photos' and starts_with(name, auth.uid()::text || '/')
      offset 4999
  )
$$;
revoke execute on function public.has_room_for_photograph() from public, anon;
grant execute on function public.has_room_for_photograph() to authenticated;

create policy "only so many maintenance photographs" on storage.objects
  as restrictive for insert to authenticated
  with check (bucket_id <> 'maintenance-photos' or public.has_room_for_photograph());
