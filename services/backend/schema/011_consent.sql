-- Every decision about what of an account may be stored here. Rows are added, never changed.

create table public.consent_event (
  id uuid primary key,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  kind text not null,
  granted boolean not null,
  occurred_at timestamptz not null,
  consent_text_version text,
  device_id text,
  subject_id text
);

create index consent_event_of_user on public.consent_event (user_id, kind, occurred_at);

alter table public.consent_event enable row level security;
revoke all on public.consent_event from anon, authenticated;
grant select, insert on public.consent_event to authenticated;

create policy "own consents are read" on public.consent_event
  for select to authenticated using (user_id = (select auth.uid()));
create policy "own consents are added" on public.consent_event
  for insert to authenticated with check (user_id = (select auth.uid()));
