-- Whose link has ended learns nothing more from its old invitation: neither that they are still connected,
-- nor the name that the skipper goes by now.

create trigger forget_ended_crew_connection after update on public.crew_connection
  for each row when (new.state in ('declined', 'withdrawn'))
  execute function public.forget_crew_connection();

update public.crew_invite set claimed_by = null
  where claimed_by is not null and not exists (
    select from public.crew_connection
    where skipper_id = user_id and crew_id = claimed_by and state in ('pending', 'accepted')
  );
