-- What a bucket takes. A hosted project's storage service refuses the rest before it writes the row.

alter table storage.buckets
  add column file_size_limit bigint,
  add column allowed_mime_types text[];

create function storage.keep_to_bucket() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  bucket storage.buckets;
begin
  select * into bucket from storage.buckets where id = new.bucket_id;
  if (new.metadata ->> 'size')::bigint > bucket.file_size_limit then
    raise check_violation using message = 'The object exceeded the maximum allowed size';
  end if;
  if bucket.allowed_mime_types is not null and new.metadata ? 'mimetype' and not exists (
    select from unnest(bucket.allowed_mime_types) allowed
      where new.metadata ->> 'mimetype' like replace(allowed, '*', '%')
  ) then
    raise check_violation using message = 'mime type ' || (new.metadata ->> 'mimetype') || ' is not supported';
  end if;
  return new;
end
$$;
create trigger keep_to_bucket before insert or update on storage.objects
  for each row execute function storage.keep_to_bucket();
