-- A row that the account had already, and that was left out of the insert, takes no code.

drop trigger take_crew_code on public.crew_invite;
create trigger take_crew_code after insert on public.crew_invite
  for each row execute function public.take_crew_code();
