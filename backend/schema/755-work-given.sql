-- Who works for a business, under each record that it keeps of them. Work is given to people under the one that reaches them.
-- People of one name are told apart by the first of their facts that no other of them shares.
create or replace function people_of(p_business uuid)
returns table (id uuid, full_name text, business text, role text, active boolean, reached_by uuid, on_leave boolean, told_apart_by text)
language sql stable security definer set search_path = public as $$
  with record as materialized (
    select p.*, wf.login_of(p.id) as reached_by,
      lower(regexp_replace(trim(coalesce(nullif(p.full_name, ''), p.business)), '\s+', ' ', 'g')) as called
    from private.profiles p where p.employer = p_business and p_business = any (wf.businesses('read'))),
  person as (select *, count(*) over (partition by called) as namesakes from record where id = reached_by),
  fact as (
    select reached_by, told, place, count(*) over (partition by called, lower(told)) as holders
    from person, unnest(array[job_title, case when lower(trade) is distinct from lower(job_title) then trade end, email, phone])
      with ordinality known (told, place)
    where namesakes > 1 and told <> ''),
  apart as (select distinct on (reached_by) reached_by, told from fact where holders = 1 order by reached_by, place)
  select id, full_name, business, role, active, reached_by, employment_status is not distinct from 'On Leave', told
  from record left join apart using (reached_by) order by full_name, id
$$;

create or replace function wf.name_of_leaver(person uuid) returns text
language sql stable security definer set search_path = public as $$
  select coalesce(full_name, 'This person') from private.profiles where id = person and not active
$$;

-- Work that is given to an older record of somebody is theirs under the record they sign in with, where their app shows it.
-- Nobody who has left is given new work by hand: it would be done by no one. The column that names the person is the argument.
create or replace function wf.give_work() returns trigger language plpgsql as $$
declare
  person uuid := to_jsonb(new) ->> tg_argv[0];
  reached uuid;
  leaver text;
begin
  if person is null or (tg_op = 'UPDATE' and person::text = to_jsonb(old) ->> tg_argv[0]) then return new; end if;
  reached := wf.login_of(person);
  if current_user = 'authenticated' and tg_nargs = 1 then
    leaver := wf.name_of_leaver(reached);
    if leaver is not null then
      raise exception '% is archived and wouldn''t see this. Choose somebody else.', leaver;
    end if;
  end if;
  if reached = person then return new; end if;
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], reached));
end $$;

-- Whoever worked here before they had a login takes all that along to it: there their phone, their crew lead and the office look for
-- it. Hours that are over stay with the pay that they were worked for.
create or replace function wf.take_work_along() returns trigger language plpgsql security definer set search_path = public as $$
declare
  known record;
  place record;
begin
  for known in
    select id as before, wf.login_of(id) as reached from private.profiles
    where employer = new.employer and managed and lower(trim(email)) = lower(trim(new.email))
  loop
    continue when known.reached = known.before;
    delete from job_crew j where worker = known.before and exists (select from job_crew where job_id = j.job_id and worker = known.reached);
    perform wf.join_running(known.before, known.reached);
    for place in
      select tgrelid::regclass as held_in, split_part(encode(tgargs, 'escape'), '\000', 1) as named from pg_trigger
      where tgfoid = 'wf.give_work'::regproc
    loop
      execute format('update %s set %I = $1 where %2$I = $2 %s', place.held_in, place.named, case place.held_in
        when 'time_entries'::regclass then 'and clock_out is null'
        when 'specialist_endorsements'::regclass then 'and type <> all (array(select type from specialist_endorsements where profile_id = $1))'
        end) using known.reached, known.before;
    end loop;
    update private.profiles me set trade = coalesce(me.trade, paper.trade), level = coalesce(me.level, paper.level), is_apprentice = paper.is_apprentice,
      is_journeyman = paper.is_journeyman, is_master = paper.is_master, mentor_id = coalesce(me.mentor_id, paper.mentor_id),
      cert_expiry = coalesce(me.cert_expiry, paper.cert_expiry), cert_no = coalesce(me.cert_no, paper.cert_no),
      ticket_number = coalesce(me.ticket_number, paper.ticket_number)
    from private.profiles paper
    where me.id = known.reached and paper.id = known.before and not coalesce(me.is_apprentice or me.is_journeyman or me.is_master, false);
    if tg_op = 'INSERT' or new.email is distinct from old.email then
      perform wf.doubt_joined(array(select id from time_entries where worker = known.before));
    end if;
  end loop;
  return null;
end $$;
revoke execute on function wf.take_work_along from public, anon, authenticated;
