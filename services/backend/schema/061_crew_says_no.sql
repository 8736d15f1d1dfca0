-- Somebody who agreed on one device and says no on another, which hadn't heard of that, no longer
-- wants to be recorded: the later word ends the link.

create or replace function public.answer_crew_request() returns trigger
  language plpgsql set search_path = '' as $$
begin
  if old.state = 'accepted' and new.state = 'declined' and auth.uid() = old.crew_id then
    new.state := 'withdrawn';
  end if;
  if new.state = 'withdrawn' and old.state in ('pending', 'accepted') then return new; end if;
  if old.state <> 'pending' or auth.uid() <> old.crew_id then return null; end if;
  if new.state not in ('accepted', 'declined') then return null; end if;
  if new.state = 'accepted' then new.accepted_at := now(); end if;
  return new;
end
$$;
