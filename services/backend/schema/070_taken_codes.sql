-- The code of an invitation belongs to whoever made it, for ever: somebody who still has the old link
-- must never reach a stranger through it. Only the digest of each code stays, without its owner.

create table public.crew_code_taken (
  digest bytea primary key
);

alter table public.crew_code_taken enable row level security;
revoke all on public.crew_code_taken from anon, authenticated;

insert into public.crew_code_taken
  select distinct sha256(convert_to(token, 'UTF8')) from public.crew_invite;

create function public.take_crew_code() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.crew_code_taken values (sha256(convert_to(new.token, 'UTF8')));
  return new;
end
$$;
revoke execute on function public.take_crew_code() from public, anon, authenticated;

create trigger take_crew_code before insert on public.crew_invite
  for each row execute function public.take_crew_code();
