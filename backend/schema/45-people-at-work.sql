-- Who works for a business, under each record that it keeps of them. Work is given to people under the one that reaches them.
create or replace function people_of(p_business uuid)
returns table (id uuid, full_name text, business text, role text, active boolean, reached_by uuid)
language sql stable security definer set search_path = public as $$
  select p.id, p.full_name, p.business, p.role, p.active, wf.login_of(p.id)
  from private.profiles p where p.employer = p_business and p_business = any (wf.businesses('read'))
  order by p.full_name, p.id
$$;
