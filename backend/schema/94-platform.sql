-- How the platform as a whole is doing, for its owner.

-- The work that this backend does by itself, and how it went the last time (backend/scheduled-work.ts).
create table if not exists wf.scheduled_work (
  name text primary key,
  schedule text not null,
  last_start timestamptz not null,
  failure text
);

-- With what a database's own scheduler does, where it has one.
create or replace function admin_cron_health() returns table (
  jobname text, schedule text, active boolean, last_start timestamptz, last_status text, last_msg text)
language plpgsql stable security definer set search_path = public as $$
begin
  perform wf.for_super_admin();
  return query select w.name, w.schedule, true, w.last_start, case when w.failure is null then 'succeeded' else 'failed' end, w.failure
    from wf.scheduled_work w order by w.name;
  if to_regclass('cron.job') is null then return; end if;
  return query execute $runs$
    select j.jobname::text, j.schedule::text, j.active, r.start_time, r.status::text, r.return_message::text
    from cron.job j left join lateral (
      select start_time, status, return_message from cron.job_run_details d where d.jobid = j.jobid order by start_time desc limit 1) r on true
    order by 1 $runs$;
end $$;
