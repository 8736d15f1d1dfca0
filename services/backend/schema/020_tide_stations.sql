-- Tide stations with what predicting them needs. Anybody may ask for the nearest one.

create table public.tide_station (
  id text primary key,
  name text not null,
  lat double precision not null,
  lon double precision not null,
  station_type text not null check (station_type in ('R', 'S')),
  region text,
  ref_station_id text,
  great_lakes boolean not null default false,
  harmonics jsonb,
  datums jsonb,
  offsets jsonb,
  attribution text
);

alter table public.tide_station enable row level security;
revoke all on public.tide_station from anon, authenticated;

-- With in_usable_only, stations that can't be predicted are passed over.
create function public.nearest_tide_bundle(
  in_lat double precision,
  in_lon double precision,
  in_usable_only boolean default true
) returns jsonb
  language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'station', jsonb_build_object(
      'id', s.id,
      'name', s.name,
      'lat', s.lat,
      'lon', s.lon,
      'station_type', s.station_type,
      'provider', split_part(s.id, ':', 1),
      'provider_station_id', split_part(s.id, ':', 2),
      'region', s.region,
      'ref_station_id', s.ref_station_id,
      'tz_corr', null,
      'great_lakes', s.great_lakes,
      'datum', 'MLLW',
      'datum_mllw', s.datums -> 'MLLW'
    ),
    'dist_m', nearest.meters,
    'harmonics', s.harmonics,
    'offsets', s.offsets,
    'datums', s.datums,
    'ref_harmonics', r.harmonics,
    'ref_datums', r.datums,
    'attribution', s.attribution
  )
  from (
    select t.id, 2 * 6371008.8 * asin(least(1, sqrt(
      sin(radians(t.lat - in_lat) / 2) ^ 2
      + cos(radians(in_lat)) * cos(radians(t.lat)) * sin(radians(t.lon - in_lon) / 2) ^ 2
    ))) as meters
    from public.tide_station t
    left join public.tide_station of_reference on of_reference.id = t.ref_station_id
    where not in_usable_only or (
      coalesce(of_reference.harmonics, t.harmonics) is not null
      and coalesce(of_reference.datums, t.datums) ?& array['MSL', 'MLLW']
    )
    order by meters
    limit 1
  ) nearest
  join public.tide_station s on s.id = nearest.id
  left join public.tide_station r on r.id = s.ref_station_id
$$;
revoke execute on function public.nearest_tide_bundle(double precision, double precision, boolean)
  from public;
grant execute on function public.nearest_tide_bundle(double precision, double precision, boolean)
  to anon, authenticated;
