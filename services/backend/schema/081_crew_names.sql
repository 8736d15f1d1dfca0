-- The crew decides with the skipper's name before them, and the skipper learns theirs with the yes. After a
-- no or an end nobody is named any more.

create function public.name_crew() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if new.state = 'accepted' then
    new.crew_label := public.crew_label(new.crew_id);
  elsif new.state in ('declined', 'withdrawn') then
    new.crew_label := null;
    new.skipper_label := null;
  end if;
  return new;
end
$$;
revoke execute on function public.name_crew() from public, anon, authenticated;

-- Comes after "answer_crew_request", by name.
create trigger name_crew before update on public.crew_connection
  for each row execute function public.name_crew();

alter table public.crew_connection disable trigger user;
update public.crew_connection set crew_label = null where state <> 'accepted';
update public.crew_connection set skipper_label = null where state in ('declined', 'withdrawn');
alter table public.crew_connection enable trigger user;

-- Who came through a referral link counts once. That they came is kept apart from the figures, which
-- their owner may delete.
create table public.crew_arrival (
  user_id uuid primary key references auth.users (id) on delete cascade
);
alter table public.crew_arrival enable row level security;
revoke all on public.crew_arrival from anon, authenticated;
insert into public.crew_arrival
  select user_id from public.crew_stats where arrived_at is not null;

create or replace function public.claim_crew_invite(p_token text)
  returns table (
    outcome text, referral_credited boolean, connection_id uuid, skipper_label text
  )
  language plpgsql security definer set search_path = '' as $$
declare
  claimer uuid := auth.uid();
  invite public.crew_invite;
begin
  referral_credited := false;
  -- Of two who claim it at once, the second waits here and finds it used.
  select * into invite from public.crew_invite where token = p_token for update;
  if not found then
    outcome := 'unknown';
  elsif invite.user_id = claimer then
    outcome := 'own_invite';
  elsif invite.kind = 'referral' and invite.revoked_at is not null then
    outcome := 'revoked';
  elsif invite.kind = 'referral' then
    outcome := 'referral_recorded';
    update public.crew_invite set claimed_at = coalesce(claimed_at, now()) where id = invite.id;
    insert into public.crew_arrival values (claimer) on conflict do nothing;
    referral_credited := found;
    if referral_credited then
      insert into public.crew_stats as stats (user_id, referrals) values (invite.user_id, 1)
        on conflict (user_id) do update set referrals = stats.referrals + 1;
    end if;
  else
    -- Two invitations of one skipper, opened at once, make one connection.
    perform pg_advisory_xact_lock(hashtextextended(invite.user_id::text || claimer::text, 0));
    select link.id into connection_id from public.crew_connection link
      where link.skipper_id = invite.user_id and link.crew_id = claimer
        and (link.state in ('pending', 'accepted') or invite.claimed_by = claimer)
      order by link.state in ('pending', 'accepted') desc, link.connected_at desc
      limit 1;
    outcome := case
      when connection_id is not null then 'already_connected'
      when invite.revoked_at is not null then 'revoked'
      when invite.claimed_at is not null then 'already_used'
      when invite.expires_at <= now() then 'expired'
      else 'invitation_created'
    end;
    if outcome in ('already_connected', 'invitation_created') then
      skipper_label := public.crew_label(invite.user_id);
    end if;
    if outcome = 'invitation_created' then
      update public.crew_invite set claimed_at = now(), claimed_by = claimer where id = invite.id;
      insert into public.crew_connection (skipper_id, crew_id, skipper_label)
        values (invite.user_id, claimer, skipper_label)
        returning id into connection_id;
    end if;
  end if;
  return next;
end
$$;

alter table public.crew_stats drop column arrived_at;
