-- What people write to the maker. A device repeats a report under the same id until it has been
-- answered, so the id keeps it single. Only the server function reads and writes here.

create table public.support_report (
  thread_id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users (id) on delete cascade,
  client_report_id uuid not null,
  category text not null check (category in ('feedback', 'bug_report', 'support', 'chart_issue')),
  subject text not null,
  message text not null,
  source text not null,
  chart_context jsonb,
  created_at timestamptz not null default now(),
  unique (user_id, client_report_id)
);

alter table public.support_report enable row level security;
revoke all on public.support_report from anon, authenticated;
