-- Stored files: their buckets, and who may put in and take out what. The first folder of a path says whose a file is.

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types) values
  ('avatars', 'avatars', true, 3145728, '{image/png,image/jpeg,image/webp,image/gif}'),
  ('branding', 'branding', true, 3145728, '{image/*}'),
  ('documents', 'documents', false, null, null),
  ('project-docs', 'project-docs', false, 26214400, null),
  ('kyc-docs', 'kyc-docs', false, 62914560, '{image/*,application/pdf,video/*}'),
  ('agency-docs', 'agency-docs', false, null, null),
  ('partner-uploads', 'partner-uploads', false, null, null)
on conflict (id) do update set public = excluded.public, file_size_limit = excluded.file_size_limit,
  allowed_mime_types = excluded.allowed_mime_types;

-- Pictures of people, and the papers that partners and firms prove themselves with, lie in a folder of their own.
create policy "People keep files in their own folder" on storage.objects
  using (bucket_id in ('avatars', 'kyc-docs', 'agency-docs')
    and (storage.foldername(name))[1] = (select wf.person())::text);
create policy "The super-admin reads partners' papers" on storage.objects for select
  using (bucket_id in ('kyc-docs', 'agency-docs', 'partner-uploads') and (select wf.super_admin()));

-- Logos: a business's in its folder, the platform's outside of any.
create policy "Businesses keep their logos" on storage.objects
  using (bucket_id = 'branding' and (storage.foldername(name))[1] = any ((select wf.businesses('work'))::text[]));
create policy "Administrators keep the platform's logos" on storage.objects
  using (bucket_id = 'branding' and name not like '%/%' and (select wf.admin()));

-- Receipts, invoice attachments, résumés and posted reports.
create policy "Who sees a business's books reads its documents" on storage.objects for select
  using (bucket_id = 'documents' and ((storage.foldername(name))[1] = any ((select wf.businesses('books'))::text[])
    or exists (select from public.reports where file_path = storage.objects.name)));
create policy "Who keeps a business's books files its documents" on storage.objects for insert
  with check (bucket_id = 'documents' and (storage.foldername(name))[1] = any ((select wf.businesses('money'))::text[]));
create policy "Who keeps a business's books removes its documents" on storage.objects for delete
  using (bucket_id = 'documents' and (storage.foldername(name))[1] = any ((select wf.businesses('money'))::text[]));

-- The business of the person whose folder it is.
create or replace function wf.employer_of(person text) returns uuid
language sql stable security definer set search_path = public as $$
  select coalesce(employer, id) from profiles
  where id = wf.as_id(person)
$$;

-- The folders of the jobs that the signed-in crew member is on now.
create or replace function wf.crew_folders() returns text[]
language sql stable as $$
  select array(select 'job_' || id from unnest(wf.own_jobs()) id)
$$;

-- Photos from a phone lie under the name of whoever took them, and people move on: the business that they were taken for keeps them.
create table if not exists private.field_photos (
  path text primary key,
  business uuid not null references private.profiles on delete cascade
);
alter table private.field_photos enable row level security;

create or replace function wf.business_of_photo(path text) returns uuid
language sql stable security definer set search_path = public as $$
  select business from private.field_photos p where p.path = business_of_photo.path
$$;

create or replace function wf.is_field_photo(bucket text, path text) returns boolean language sql immutable as $$
  select bucket = 'project-docs' and split_part(path, '/', 1) in ('visits', 'incidents', 'certs', 'receipts', 'field')
$$;

create or replace function wf.keep_business_of_photo() returns trigger
language plpgsql security definer set search_path = public as $$
begin
  insert into private.field_photos
  select new.name, business from (select coalesce(wf.acting_business(), wf.employer_of(split_part(new.name, '/', 2)))) made_for (business)
  where business in (select id from private.profiles)
  on conflict do nothing;
  return null;
end $$;
create or replace trigger keep_business_of_photo after insert on storage.objects
  for each row when (wf.is_field_photo(new.bucket_id, new.name)) execute function wf.keep_business_of_photo();

create or replace function wf.file_of_own_task(path text) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from worker_tasks where doc_path = path and worker = any ((select wf.selves())::uuid[]))
$$;

-- Photos and papers of the work: <business>/job_<job>/…, <business>/wo_…, or <kind>/<person>/… from a phone.
create policy "The office reads the files of its work" on storage.objects for select
  using (bucket_id = 'project-docs' and ((storage.foldername(name))[1] = any ((select wf.businesses('read'))::text[])
    or wf.business_of_photo(name) = any ((select wf.businesses('read'))::uuid[])));
create policy "The office files papers of its work" on storage.objects for insert
  with check (bucket_id = 'project-docs' and (storage.foldername(name))[1] = any ((select wf.businesses('work'))::text[]));
create policy "The office removes papers of its work" on storage.objects for delete
  using (bucket_id = 'project-docs' and (storage.foldername(name))[1] = any ((select wf.businesses('work'))::text[]));

-- What a customer signed says nothing without its photos: those of a work order have its id in their name, those of extra work lie
-- with its job.
create or replace function wf.is_signed_photo(path text) returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from work_orders where id = wf.as_id(substring(path from '/wo_([^_]+)_')) and client_signature is not null)
    or exists (select from private.change_orders
      where job_id = wf.as_id(substring(path from '/job_([^/]+)/')) and path = any (photos)
        and (signer_name is not null or status = 'approved'))
$$;
create or replace trigger keep_signed before delete on storage.objects for each row
  when (current_user = 'authenticated' and old.bucket_id = 'project-docs' and wf.is_signed_photo(old.name)) execute function wf.keep_signed();

create policy "People file photos under their own name" on storage.objects for insert
  with check (bucket_id = 'project-docs' and (storage.foldername(name))[1] in ('visits', 'incidents', 'certs', 'receipts', 'field')
    and (storage.foldername(name))[2] = (select wf.person())::text);
create policy "The crew files photos of its employer's work" on storage.objects for insert
  with check (bucket_id = 'project-docs' and (storage.foldername(name))[1] = (select wf.crew_of())::text);
create policy "People read the photos they filed" on storage.objects for select
  using (bucket_id = 'project-docs' and (select wf.person()) is not null
    and (owner_id = (select wf.person())::text or (storage.foldername(name))[2] = (select wf.person())::text));
create policy "The crew reads the files of its own work" on storage.objects for select
  using (bucket_id = 'project-docs' and (
    ((storage.foldername(name))[1] = (select wf.crew_of())::text
      and ((storage.foldername(name))[2] = any ((select wf.crew_folders())::text[]) or wf.file_of_own_task(name)))
    or ((storage.foldername(name))[1] in ('visits', 'field') and wf.business_of_photo(name) = (select wf.crew_of()))));
