-- People who bring businesses to the platform: partners, bookkeeping firms, and businesses that tell each other.

-- Whether an account only keeps books for a firm. Whoever works there has a business of their own once they have named it or billed
-- somebody.
create or replace function wf.only_keeps_books(account private.profiles) returns boolean language sql stable as $$
  select account.role = 'client' and not account.is_agency and coalesce(trim(account.business), '') = ''
    and exists (select from agency_staff where user_id = account.id)
    and not exists (select from client_settings where client_id = account.id and trim(business_name) <> '')
    and not exists (select from invoices where owner = account.id)
$$;

create table if not exists affiliate_applications (
  id uuid primary key default gen_random_uuid(),
  full_name text,
  email text,
  email_confirmed boolean default false,
  address text,
  city text,
  state_region text,
  country text,
  postal_code text,
  region text,
  background text,
  resume_url text,
  photo_url text,
  invited_by_code text,
  status text default 'new' check (status in ('', 'new', 'pending', 'reviewing', 'approved', 'rejected')),
  created_at timestamptz not null default now()
);
create index if not exists affiliate_applications_newest on affiliate_applications (created_at desc);

create or replace trigger before_10_limit_strangers before insert on affiliate_applications for each row when (current_user = 'anon')
  execute function wf.limit_strangers(200);

alter table affiliate_applications enable row level security;
create policy "Anybody may apply" on affiliate_applications for insert
  with check (status = 'new' and email_confirmed is not true);
create policy "The super-admin decides applications" on affiliate_applications using ((select wf.super_admin()));
revoke update, delete on affiliate_applications from anon, authenticated;
grant update (status) on affiliate_applications to authenticated;

-- A partner; everything that is known of them is written by procedures.
create table if not exists affiliate_profiles (
  user_id uuid primary key references private.profiles on delete cascade,
  code text not null unique check (code !~* '^HM[0-9]{6}$'),
  email text,
  sponsor_id uuid references affiliate_profiles on delete set null,
  is_active boolean not null default true,
  joined_at timestamptz not null default now(),
  brand_name text,
  brand_logo_url text,
  brand_color text check (brand_color ~* '^#[0-9a-f]{6}$'),
  agreement_version text,
  agreement_accepted_at timestamptz,
  kyc_status text not null default 'pending' check (kyc_status in ('pending', 'submitted', 'verified', 'rejected')),
  kyc_notes text,
  kyc_submitted_at timestamptz,
  kyc_legal_name text,
  kyc_dob date,
  kyc_country text,
  kyc_id1_type text,
  kyc_id1_path text,
  kyc_id2_type text,
  kyc_id2_path text,
  kyc_video_path text,
  payout_method text check (payout_method in ('e_transfer', 'paypal', 'bank')),
  payout_email text,
  payout_note text,
  -- News that go to everybody may be declined; what concerns the partner alone still comes.
  takes_news boolean not null default true,
  -- When a partner was suspended: what was paid then earns them nothing, also when it is worked out later.
  suspended tstzmultirange not null default '{}'
);
create index if not exists affiliate_profiles_sponsor on affiliate_profiles (sponsor_id);

select wf.name_steps('note_suspension', 'drop_partner_papers', 'tell_partner_judged');
-- What is paid meanwhile earns a partner nothing.
create or replace trigger before_10_note_suspension before update of is_active on affiliate_profiles for each row
  when (old.is_active <> new.is_active) execute function wf.note_suspension();
-- Nobody needs the papers after the decision.
create or replace trigger after_10_drop_papers after update of kyc_status on affiliate_profiles for each row
  when (new.kyc_status in ('verified', 'rejected') and old.kyc_status <> new.kyc_status) execute function wf.drop_partner_papers();
-- The partner waits for the decision.
create or replace trigger after_20_tell_judged after update of kyc_status on affiliate_profiles for each row
  when (new.kyc_status in ('verified', 'rejected') and old.kyc_status <> new.kyc_status) execute function wf.tell_partner_judged();

alter table affiliate_profiles enable row level security;
create policy "Partners read their own record" on affiliate_profiles for select using (user_id = (select wf.person()) and is_active);
create policy "The super-admin reads partners" on affiliate_profiles for select using ((select wf.super_admin()));
revoke insert, update, delete on affiliate_profiles from anon, authenticated;

-- One thread between each partner and the operator.
create table if not exists affiliate_messages (
  id uuid primary key default gen_random_uuid(),
  affiliate_user_id uuid not null references private.profiles on delete cascade,
  sender text not null check (sender in ('affiliate', 'admin')),
  body text not null check (length(body) between 1 and 4000),
  created_at timestamptz not null default clock_timestamp(),
  read_at timestamptz,
  -- What was written to many at once, and whether it went out by mail, too.
  broadcast uuid,
  mailed_at timestamptz
);
create index if not exists affiliate_messages_newest on affiliate_messages (affiliate_user_id, created_at desc);
create unique index if not exists affiliate_messages_broadcast on affiliate_messages (broadcast, affiliate_user_id);
create index if not exists affiliate_messages_unread on affiliate_messages (affiliate_user_id) where sender = 'affiliate' and read_at is null;

select wf.name_steps('tell_partner');
create or replace trigger after_10_tell_partner after insert on affiliate_messages for each row when (new.sender = 'admin') execute function wf.tell_partner();

alter table affiliate_messages enable row level security;
create policy "Partners read their thread" on affiliate_messages for select using (affiliate_user_id = (select wf.person())
  and exists (select from affiliate_profiles where user_id = affiliate_user_id and is_active));
create policy "Partners write in their thread" on affiliate_messages for insert
  with check (affiliate_user_id = (select wf.person()) and sender = 'affiliate'
    and exists (select from affiliate_profiles where user_id = affiliate_user_id and is_active));
create policy "The super-admin reads every thread" on affiliate_messages for select using ((select wf.super_admin()));
create policy "The super-admin writes in every thread" on affiliate_messages for insert
  with check ((select wf.super_admin()) and sender = 'admin');
revoke insert, update, delete on affiliate_messages from anon, authenticated;
grant insert (id, affiliate_user_id, sender, body) on affiliate_messages to authenticated;

-- Which partner brought a business or a firm: the first one counts.
create table if not exists affiliate_referrals (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null references affiliate_profiles,
  subject_type text not null check (subject_type in ('client', 'agency')),
  -- Whoever is deleted has paid all the same.
  subject_id uuid not null,
  code text,
  source text,
  winback_status text not null default 'open' check (winback_status in ('open', 'contacted', 'recovered', 'lost')),
  winback_note text,
  churn_reason text,
  created_at timestamptz not null default now(),
  unique (subject_type, subject_id)
);
create index if not exists affiliate_referrals_partner on affiliate_referrals (affiliate_id, created_at desc);
alter table affiliate_referrals enable row level security;
revoke all on affiliate_referrals from anon, authenticated;

create table if not exists affiliate_payouts (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null references affiliate_profiles,
  amount numeric not null,
  method text,
  reference text,
  recorded_by uuid references private.profiles on delete set null,
  created_at timestamptz not null default now()
);
create index if not exists affiliate_payouts_partner on affiliate_payouts (affiliate_id, created_at desc);
alter table affiliate_payouts enable row level security;
revoke all on affiliate_payouts from anon, authenticated;

create table if not exists affiliate_commissions (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null references affiliate_profiles,
  period date not null check (extract(day from period) = 1),
  source text not null check (source in ('L0', 'L1', 'L2', 'L3', 'base')),
  subject_type text check (subject_type in ('client', 'agency')),
  subject_id uuid,
  amount numeric not null,
  payout_id uuid references affiliate_payouts,
  created_at timestamptz not null default now(),
  -- The subscription payment that it is for. One may earn a partner several, each from its own source.
  payment text
);
create index if not exists affiliate_commissions_partner on affiliate_commissions (affiliate_id, period);
create index if not exists affiliate_commissions_payout on affiliate_commissions (payout_id);
alter table affiliate_commissions enable row level security;
revoke all on affiliate_commissions from anon, authenticated;

-- Clicks on partner links.
create table if not exists referral_clicks (
  id bigint generated by default as identity primary key,
  code text not null,
  path text,
  source text,
  created_at timestamptz not null default now()
);
create index if not exists referral_clicks_code on referral_clicks (code, created_at desc);
alter table referral_clicks enable row level security;
revoke all on referral_clicks from anon, authenticated;

-- A partner who asks to look after businesses as an agent.
create table if not exists agent_promotion_requests (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null references affiliate_profiles on delete cascade,
  note text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  decided_by uuid references private.profiles on delete set null,
  decided_at timestamptz,
  created_at timestamptz not null default now()
);
create unique index if not exists agent_promotion_requests_waiting on agent_promotion_requests (affiliate_id) where status = 'pending';
alter table agent_promotion_requests enable row level security;
revoke all on agent_promotion_requests from anon, authenticated;

-- Bookkeeping firms: the agent's own record, and how they apply.
create table if not exists agency_accounts (
  user_id uuid primary key references private.profiles on delete cascade,
  agent_type text,
  firm_name text,
  kyc_status text not null default 'pending' check (kyc_status in ('pending', 'submitted', 'verified', 'rejected')),
  kyc_notes text,
  kyc_submitted_at timestamptz,
  biz_doc_path text,
  proof_doc_path text,
  owner_id_path text,
  owner_photo_path text,
  brand_name text check (length(brand_name) <= 60),
  brand_logo text,
  brand_color text check (brand_color ~* '^#[0-9a-f]{3,8}$'),
  dir_opt_in boolean not null default false,
  dir_region text,
  dir_website text,
  dir_specialties text,
  dir_bio text check (length(dir_bio) <= 400),
  referred_by_code text
);

select wf.name_steps('drop_decided', 'tell_firm');
-- Nobody needs the papers after the decision.
create or replace trigger after_10_drop_decided after update of kyc_status on agency_accounts for each row
  when (new.kyc_status in ('verified', 'rejected') and old.kyc_status <> new.kyc_status) execute function wf.drop_decided();
-- The firm waits for the decision.
create or replace trigger after_20_tell_firm after update of kyc_status on agency_accounts for each row
  when (new.kyc_status in ('verified', 'rejected') and old.kyc_status <> new.kyc_status) execute function wf.tell_firm();
alter table agency_accounts enable row level security;
create policy "Agents read their own firm" on agency_accounts for select using (user_id = (select wf.person()));
create policy "The super-admin reads firms" on agency_accounts for select using ((select wf.super_admin()));
revoke insert, update, delete on agency_accounts from anon, authenticated;

create table if not exists agency_applications (
  id uuid primary key default gen_random_uuid(),
  firm_name text not null,
  is_invited boolean not null default false,
  contact_name text,
  email text not null,
  email_confirmed boolean not null default false,
  phone text,
  website text,
  message text,
  city text,
  state text,
  country text,
  est_clients integer,
  status text not null default 'pending' check (status in ('pending', 'reviewing', 'approved', 'rejected')),
  biz_doc_path text,
  proof_doc_path text,
  owner_id_path text,
  owner_photo_path text,
  user_id uuid references private.profiles on delete set null,
  created_at timestamptz not null default now()
);
create index if not exists agency_applications_newest on agency_applications (created_at desc);

select wf.name_steps('drop_decided');
-- Nobody needs the papers after the decision.
create or replace trigger after_10_drop_decided after update of status on agency_applications for each row
  when (new.status in ('approved', 'rejected') and old.status <> new.status) execute function wf.drop_decided();
alter table agency_applications enable row level security;
revoke all on agency_applications from anon, authenticated;

-- One business that told another: both save.
create table if not exists client_referrals (
  id bigint generated by default as identity primary key,
  referrer_client_id uuid not null references private.profiles on delete cascade,
  referred_client_id uuid not null unique references private.profiles on delete cascade,
  code text,
  created_at timestamptz not null default now(),
  credited_at timestamptz,
  check (referrer_client_id <> referred_client_id)
);
create index if not exists client_referrals_referrer on client_referrals (referrer_client_id);
alter table client_referrals enable row level security;
revoke all on client_referrals from anon, authenticated;
