-- An invitation may have been cancelled before its request went with it: those requests go now.

update public.crew_connection link set state = 'withdrawn', responded_at = now()
  from public.crew_invite invite
  where invite.user_id = link.skipper_id and invite.claimed_by = link.crew_id
    and invite.claimed_at = link.connected_at
    and invite.revoked_at is not null and link.state = 'pending';
