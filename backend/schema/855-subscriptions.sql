-- How somebody stands with the platform, as its payment provider tells. A reason why they left is asked for once.
create table if not exists subscriptions (
  user_id uuid primary key references private.profiles on delete cascade,
  status text not null check (status in ('trialing', 'active', 'past_due', 'canceled')),
  churn_reason text,
  updated_at timestamptz not null default now()
);
alter table subscriptions enable row level security;
revoke all on subscriptions from anon, authenticated;

create or replace function churn_survey_needed() returns boolean
language sql stable security definer set search_path = public as $$
  select exists (select from subscriptions where user_id = wf.person() and status = 'canceled' and churn_reason is null)
$$;

-- Partners see it beside the referral that left.
create or replace function set_my_churn_reason(p_reason text) returns void
language plpgsql security definer set search_path = public as $$
declare
  reason text := left(coalesce(nullif(trim(p_reason), ''), '(no reason given)'), 2000);
begin
  update subscriptions set churn_reason = reason where user_id = wf.person() and status = 'canceled' and churn_reason is null;
  if found then update affiliate_referrals set churn_reason = reason where subject_id = wf.person(); end if;
end $$;
