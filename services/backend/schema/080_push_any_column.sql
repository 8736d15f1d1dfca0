-- One procedure writes marks and routes, whatever columns they have: a new one is added to its table, and
-- that is all. What a device sends leaves alone the columns that it doesn't know yet.

create function public.push_row(in_table regclass, given jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  sent_id uuid := given ->> 'id';
  expected bigint := given ->> 'expected_rev';
  kept jsonb;
  every_column text;
begin
  if not given ? 'expected_rev' then
    raise invalid_parameter_value using message = 'A row needs its "expected_rev"';
  end if;
  if (given ->> 'user_id')::uuid is distinct from auth.uid() then
    raise insufficient_privilege using message = 'Nobody writes for another account';
  end if;
  -- One device after the other, so that two that insert the same row both get an answer.
  perform pg_advisory_xact_lock(hashtextextended(auth.uid()::text, 1));
  execute format('select to_jsonb(r) from %s r where r.user_id = $1 and r.id = $2', in_table)
    into kept using auth.uid(), sent_id;
  if kept is null and expected is not null then
    return query select sent_id, 'absent', null::jsonb;
  elsif kept is null then
    execute format('insert into %1$s select * from jsonb_populate_record(null::%1$s, $1)', in_table)
      using given;
    return query select sent_id, 'applied', null::jsonb;
  elsif (kept ->> 'rev')::bigint = expected and (given ->> 'rev')::bigint > expected then
    select string_agg(quote_ident(attname), ', ') into every_column from pg_attribute
      where attrelid = in_table and attnum > 0 and not attisdropped;
    execute format(
      'update %1$s r set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $1))
        where r.user_id = $2 and r.id = $3', in_table, every_column
    ) using kept || given, auth.uid(), sent_id;
    return query select sent_id, 'applied', null::jsonb;
  else
    return query select sent_id, 'stale', kept;
  end if;
end
$$;
revoke execute on function public.push_row(regclass, jsonb) from public, anon, authenticated;

create or replace function public.push_waypoint_rows(p_rows jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language sql security definer set search_path = '' as $$
  select pushed.* from jsonb_array_elements(p_rows) given,
    public.push_row('public.waypoint', given) pushed
$$;

create or replace function public.push_route_rows(p_rows jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language sql security definer set search_path = '' as $$
  select pushed.* from jsonb_array_elements(p_rows) given,
    public.push_row('public.route', given) pushed
$$;
