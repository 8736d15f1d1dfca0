-- What an account has agreed to. The row is born with the account; only its owner sees it.

create table public.profiles (
  id uuid primary key default auth.uid() references auth.users (id) on delete cascade,
  email text,
  non_solas_acknowledged_at timestamptz,
  terms_accepted_at timestamptz,
  privacy_accepted_at timestamptz
);

alter table public.profiles enable row level security;
revoke all on public.profiles from anon, authenticated;
grant select, insert, update on public.profiles to authenticated;

create policy "own profile is read" on public.profiles
  for select to authenticated using (id = (select auth.uid()));
create policy "own profile is made" on public.profiles
  for insert to authenticated with check (id = (select auth.uid()));
create policy "own profile is changed" on public.profiles
  for update to authenticated using (id = (select auth.uid())) with check (id = (select auth.uid()));

create function public.make_profile() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.profiles (id, email) values (new.id, new.email) on conflict (id) do nothing;
  return new;
end
$$;
revoke execute on function public.make_profile() from public, anon, authenticated;

create trigger make_profile after insert on auth.users
  for each row execute function public.make_profile();
