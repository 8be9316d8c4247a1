-- Who may do what, in one short value that changes with any of it. A backup that was read in on a server without the roles
-- has lost them, and so has one that was read in without its grants.
select md5(string_agg(line, ',' order by line)) as rights from (
  select rolname || rolbypassrls from pg_roles where rolname in ('anon', 'authenticated', 'service_role')
  union all select nspname || right_of from pg_namespace, unnest(nspacl::text[]) right_of where nspname in ('public', 'private', 'wf', 'told', 'auth', 'storage')
  union all select oid::regclass || relrowsecurity::text from pg_class where relrowsecurity
  union all select oid::regclass || right_of from pg_class, unnest(relacl::text[]) right_of where relkind in ('r', 'v', 'S')
  union all select attrelid::regclass || attname || right_of from pg_attribute, unnest(attacl::text[]) right_of
  union all select oid::regprocedure || right_of from pg_proc, unnest(proacl::text[]) right_of
  union all select polrelid::regclass || polname || polroles::regrole[]::text from pg_policy
  union all select defaclnamespace::regnamespace || right_of from pg_default_acl, unnest(defaclacl::text[]) right_of
) as lines (line)
