-- A device sends each mark and route together with the revision that its change is based on. A row is
-- written only while the account still has that revision: of two devices that didn't know of each other,
-- the later one gets the other's version back and decides.

create function public.push_waypoints_if_unchanged(p_rows jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  given jsonb;
  sent public.waypoint;
  kept public.waypoint;
  expected bigint;
begin
  -- One device after the other, so that two that insert the same row both get an answer.
  perform pg_advisory_xact_lock(hashtextextended(auth.uid()::text, 1));
  for given in select jsonb_array_elements(p_rows) loop
    if not given ? 'expected_rev' then
      raise invalid_parameter_value using message = 'A row needs its "expected_rev"';
    end if;
    expected := (given ->> 'expected_rev')::bigint;
    sent := jsonb_populate_record(null::public.waypoint, given);
    if sent.user_id is distinct from auth.uid() then
      raise insufficient_privilege using message = 'Nobody writes for another account';
    end if;
    select * into kept from public.waypoint w where w.user_id = sent.user_id and w.id = sent.id;
    if kept.id is null and expected is not null then
      return query select sent.id, 'absent', null::jsonb;
    elsif kept.id is null then
      insert into public.waypoint select sent.*;
      return query select sent.id, 'applied', null::jsonb;
    elsif kept.rev = expected and sent.rev > kept.rev then
      update public.waypoint w set
        name = sent.name, lat = sent.lat, lon = sent.lon, note = sent.note,
        created_at = sent.created_at, deleted_at = sent.deleted_at,
        rev = sent.rev, device_id = sent.device_id
        where w.user_id = sent.user_id and w.id = sent.id;
      return query select sent.id, 'applied', null::jsonb;
    else
      return query select sent.id, 'stale', to_jsonb(kept);
    end if;
  end loop;
end
$$;

create function public.push_routes_if_unchanged(p_rows jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  given jsonb;
  sent public.route;
  kept public.route;
  expected bigint;
begin
  perform pg_advisory_xact_lock(hashtextextended(auth.uid()::text, 1));
  for given in select jsonb_array_elements(p_rows) loop
    if not given ? 'expected_rev' then
      raise invalid_parameter_value using message = 'A row needs its "expected_rev"';
    end if;
    expected := (given ->> 'expected_rev')::bigint;
    sent := jsonb_populate_record(null::public.route, given);
    if sent.user_id is distinct from auth.uid() then
      raise insufficient_privilege using message = 'Nobody writes for another account';
    end if;
    select * into kept from public.route r where r.user_id = sent.user_id and r.id = sent.id;
    if kept.id is null and expected is not null then
      return query select sent.id, 'absent', null::jsonb;
    elsif kept.id is null then
      insert into public.route select sent.*;
      return query select sent.id, 'applied', null::jsonb;
    elsif kept.rev = expected and sent.rev > kept.rev then
      update public.route r set
        name = sent.name, waypoint_ids = sent.waypoint_ids,
        created_at = sent.created_at, deleted_at = sent.deleted_at,
        rev = sent.rev, device_id = sent.device_id
        where r.user_id = sent.user_id and r.id = sent.id;
      return query select sent.id, 'applied', null::jsonb;
    else
      return query select sent.id, 'stale', to_jsonb(kept);
    end if;
  end loop;
end
$$;

revoke execute on function public.push_waypoints_if_unchanged(jsonb),
  public.push_routes_if_unchanged(jsonb) from public, anon;
grant execute on function public.push_waypoints_if_unchanged(jsonb),
  public.push_routes_if_unchanged(jsonb) to authenticated;
