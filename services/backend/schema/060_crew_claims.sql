-- The one road from the token of an invitation to a connection. Who has no token learns nothing.

-- A boat's own clock may be years behind: an invitation lasts as long as it was made for, from now on.
create function public.start_invite_now() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.expires_at := now() + (new.expires_at - new.created_at);
  new.created_at := now();
  return new;
end
$$;
revoke execute on function public.start_invite_now() from public, anon, authenticated;

create trigger start_invite_now before insert on public.crew_invite
  for each row execute function public.start_invite_now();

-- When this account came through somebody's referral link. It counts once, and nobody is named.
alter table public.crew_stats add column arrived_at timestamptz;

-- How an account is called towards its crew: by the name that it gave, never by its address.
create function public.crew_label(in_user uuid) returns text
  language sql stable set search_path = '' as $$
  select left(trim(given.label), 160)
  from auth.users, unnest(array[
    raw_user_meta_data ->> 'full_name', raw_user_meta_data ->> 'name'
  ]) with ordinality as given (label, place)
  where id = in_user and trim(given.label) <> ''
    and lower(trim(given.label)) is distinct from lower(email)
  order by given.place
  limit 1
$$;
revoke execute on function public.crew_label(uuid) from public, anon, authenticated;

create function public.claim_crew_invite(p_token text)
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
    insert into public.crew_stats as stats (user_id, arrived_at) values (claimer, now())
      on conflict (user_id) do update set arrived_at = now() where stats.arrived_at is null;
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
      insert into public.crew_connection (skipper_id, crew_id, skipper_label, crew_label)
        values (invite.user_id, claimer, skipper_label, public.crew_label(claimer))
        returning id into connection_id;
    end if;
  end if;
  return next;
end
$$;
revoke execute on function public.claim_crew_invite(text) from public, anon;
grant execute on function public.claim_crew_invite(text) to authenticated;
