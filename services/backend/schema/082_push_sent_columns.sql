-- Only what a device sends is written: in a new row, too, a column that it doesn't know has its default.

create or replace function public.push_row(in_table regclass, given jsonb)
  returns table (id uuid, outcome text, server_row jsonb)
  language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  sent_id uuid := given ->> 'id';
  expected bigint := given ->> 'expected_rev';
  kept jsonb;
  sent_columns text;
begin
  if not given ? 'expected_rev' then
    raise invalid_parameter_value using message = 'A row needs its "expected_rev"';
  end if;
  if (given ->> 'user_id')::uuid is distinct from auth.uid() then
    raise insufficient_privilege using message = 'Nobody writes for another account';
  end if;
  -- One device after the other, so that two that insert the same row both get an answer.
  perform pg_advisory_xact_lock(hashtextextended(auth.uid()::text, 1));
  select string_agg(quote_ident(attname), ', ') into sent_columns from pg_attribute
    where attrelid = in_table and attnum > 0 and not attisdropped and given ? attname;
  execute format('select to_jsonb(r) from %s r where r.user_id = $1 and r.id = $2', in_table)
    into kept using auth.uid(), sent_id;
  if kept is null and expected is not null then
    return query select sent_id, 'absent', null::jsonb;
  elsif kept is null then
    execute format(
      'insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)',
      in_table, sent_columns
    ) using given;
    return query select sent_id, 'applied', null::jsonb;
  elsif (kept ->> 'rev')::bigint = expected and (given ->> 'rev')::bigint > expected then
    execute format(
      'update %1$s r set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $1))
        where r.user_id = $2 and r.id = $3', in_table, sent_columns
    ) using given, auth.uid(), sent_id;
    return query select sent_id, 'applied', null::jsonb;
  else
    return query select sent_id, 'stale', kept;
  end if;
end
$$;
