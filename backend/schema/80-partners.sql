-- First columns; rights follow.

create table if not exists affiliate_applications (
  id uuid primary key default gen_random_uuid(),
  created_at timestamptz default now(),
  full_name text,
  email text,
  email_confirmed boolean,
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
  status text default 'new'
);
alter table affiliate_applications enable row level security;

create table if not exists affiliate_profiles (
  user_id uuid not null,
  brand_name text,
  brand_logo_url text,
  brand_color text,
  code text not null,
  email text,
  sponsor_id uuid,
  is_active boolean default true,
  joined_at timestamptz default now(),
  agreement_version text,
  agreement_accepted_at timestamptz,
  kyc_status text default 'pending',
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
  payout_method text,
  payout_email text,
  payout_note text
);
alter table affiliate_profiles enable row level security;

create table if not exists affiliate_payouts (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null,
  amount numeric not null,
  method text,
  reference text,
  recorded_by uuid,
  created_at timestamptz default now()
);
alter table affiliate_payouts enable row level security;

create table if not exists affiliate_commissions (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null,
  period date not null,
  source text not null,
  subject_type text,
  subject_id uuid,
  amount numeric not null,
  payout_id uuid,
  created_at timestamptz default now()
);
alter table affiliate_commissions enable row level security;

create table if not exists affiliate_messages (
  id uuid primary key default gen_random_uuid(),
  affiliate_user_id uuid not null,
  sender text not null,
  body text not null,
  created_at timestamptz default now(),
  read_at timestamptz
);
alter table affiliate_messages enable row level security;

create table if not exists affiliate_referrals (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null,
  subject_type text not null,
  subject_id uuid not null,
  code text,
  source text,
  winback_status text default 'open',
  winback_note text,
  churned_at timestamptz,
  churn_reason text,
  created_at timestamptz default now()
);
alter table affiliate_referrals enable row level security;

create table if not exists agency_accounts (
  user_id uuid not null,
  agent_type text,
  kyc_status text default 'pending',
  kyc_notes text,
  firm_name text,
  kyc_submitted_at timestamptz,
  biz_doc_path text,
  proof_doc_path text,
  owner_id_path text,
  owner_photo_path text,
  brand_name text,
  brand_logo text,
  brand_color text,
  dir_opt_in boolean default false,
  dir_region text,
  dir_website text,
  dir_specialties text,
  dir_bio text,
  referred_by_code text
);
alter table agency_accounts enable row level security;

create table if not exists agency_applications (
  id uuid primary key default gen_random_uuid(),
  created_at timestamptz default now(),
  firm_name text not null,
  is_invited boolean default false,
  contact_name text,
  email text not null,
  email_confirmed boolean default false,
  phone text,
  website text,
  message text,
  city text,
  state text,
  country text,
  est_clients integer,
  status text default 'pending',
  biz_doc_path text,
  proof_doc_path text,
  owner_id_path text,
  owner_photo_path text,
  user_id uuid
);
alter table agency_applications enable row level security;

create table if not exists agent_promotion_requests (
  id uuid primary key default gen_random_uuid(),
  affiliate_id uuid not null,
  note text,
  status text default 'pending',
  decided_by uuid,
  decided_at timestamptz,
  created_at timestamptz default now()
);
alter table agent_promotion_requests enable row level security;

create table if not exists client_referrals (
  id bigint primary key,
  referrer_client_id uuid not null,
  referred_client_id uuid not null,
  code text,
  created_at timestamptz default now(),
  credited_at timestamptz
);
alter table client_referrals enable row level security;

create table if not exists referral_clicks (
  id bigint primary key,
  code text not null,
  path text,
  source text,
  created_at timestamptz default now()
);
alter table referral_clicks enable row level security;

