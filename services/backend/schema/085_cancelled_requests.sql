-- Whoever cancels an invitation that the wrong person has opened takes the request back with it. What was
-- agreed to stays until somebody ends it.

create function public.cancel_crew_request() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  -- A later invitation may have brought the same person another request.
  update public.crew_connection set state = 'withdrawn', responded_at = now()
    where skipper_id = new.user_id and crew_id = new.claimed_by and state = 'pending'
      and connected_at = new.claimed_at;
  return null;
end
$$;
revoke execute on function public.cancel_crew_request() from public, anon, authenticated;

create trigger cancel_crew_request after update on public.crew_invite
  for each row when (old.revoked_at is null and new.revoked_at is not null)
  execute function public.cancel_crew_request();
