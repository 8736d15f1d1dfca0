-- What one account can keep, far above what anybody sails with. Rows that are larger already stay.

alter table public.waypoint
  add constraint short_device_id check (char_length(device_id) <= 100) not valid;
alter table public.route
  add constraint short_device_id check (char_length(device_id) <= 100) not valid,
  add constraint short_waypoint_ids
    check (char_length(array_to_string(waypoint_ids, '')) <= 10000) not valid;
alter table public.user_setting
  add constraint short_setting check (
    char_length(key) <= 200 and char_length(device_id) <= 100 and octet_length(value::text) <= 100000
  ) not valid;
alter table public.consent_event
  add constraint short_consent check (
    char_length(kind) <= 100 and char_length(consent_text_version) <= 200
    and char_length(device_id) <= 100 and char_length(subject_id) <= 100
  ) not valid;
alter table public.profile_sync
  add constraint short_mmsi check (char_length(mmsi) <= 40) not valid;
alter table public.profiles
  add constraint short_email check (char_length(email) <= 320) not valid;

-- Takes the most rows that an account may have as its argument.
create function public.limit_rows() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  most integer := tg_argv[0];
  owner uuid;
  is_over boolean;
begin
  for owner in select distinct user_id from added loop
    execute format(
      'select exists (select from %I.%I where user_id = $1 offset $2)', tg_table_schema, tg_table_name
    ) into is_over using owner, most;
    if is_over then
      raise check_violation using message = 'This account holds as many of these as it can';
    end if;
  end loop;
  return null;
end
$$;
revoke execute on function public.limit_rows() from public, anon, authenticated;

create trigger limit_rows after insert on public.waypoint referencing new table as added
  for each statement execute function public.limit_rows(50000);
create trigger limit_rows after insert on public.route referencing new table as added
  for each statement execute function public.limit_rows(10000);
create trigger limit_rows after insert on public.user_setting referencing new table as added
  for each statement execute function public.limit_rows(1000);
create trigger limit_rows after insert on public.consent_event referencing new table as added
  for each statement execute function public.limit_rows(100000);
create trigger limit_rows after insert on public.crew_invite referencing new table as added
  for each statement execute function public.limit_rows(1000);
create trigger limit_rows after insert on public.support_report referencing new table as added
  for each statement execute function public.limit_rows(1000);

-- Of the marks and routes that a device sends, one that the account can't take holds up no other.
alter function public.push_waypoints_if_unchanged(jsonb) rename to push_waypoint_rows;
alter function public.push_routes_if_unchanged(jsonb) rename to push_route_rows;
revoke execute on function public.push_waypoint_rows(jsonb), public.push_route_rows(jsonb)
  from authenticated;

create function public.push_each(in_rows jsonb, in_push regproc)
  returns table (id uuid, outcome text, server_row jsonb)
  language plpgsql set search_path = '' as $$
declare
  given jsonb;
begin
  for given in select jsonb_array_elements(in_rows) loop
    begin
      return query execute format('select * from %s($1)', in_push) using jsonb_build_array(given);
    exception when check_violation then
      return query select (given ->> 'id')::uuid, 'refused', null::jsonb;
    end;
  end loop;
end
$$;
revoke execute on function public.push_each(jsonb, regproc) from public, anon, authenticated;

create function public.push_waypoints_if_unchanged(p_rows jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language sql security definer set search_path = '' as $$
  select * from public.push_each(p_rows, 'public.push_waypoint_rows')
$$;

create function public.push_routes_if_unchanged(p_rows jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language sql security definer set search_path = '' as $$
  select * from public.push_each(p_rows, 'public.push_route_rows')
$$;

revoke execute on function public.push_waypoints_if_unchanged(jsonb),
  public.push_routes_if_unchanged(jsonb) from public, anon;
grant execute on function public.push_waypoints_if_unchanged(jsonb),
  public.push_routes_if_unchanged(jsonb) to authenticated;
