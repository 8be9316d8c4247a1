-- Quotes with one or more priced options. The row's own lines and totals repeat the first option, for readers that
-- know only one.
create table if not exists estimates (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  number text,
  customer_id uuid references private.customers on delete set null,
  customer_name text,
  customer_email text,
  customer_address text,
  customer_phone text,
  status text,
  issued_on date,
  valid_until date,
  subject text,
  job_id uuid,
  trade_service_id uuid,
  trade_key text,
  classified_by text,
  category_line text,
  customer_notes text,
  terms text,
  terms_conditions text,
  options jsonb default '[]',
  chosen_option integer,
  line_items jsonb default '[]',
  sub_total numeric default 0,
  discount_pct numeric default 0,
  discount_amount numeric default 0,
  gst_pct numeric default 0,
  gst_amount numeric default 0,
  tax_name text,
  tax_2_pct numeric default 0,
  tax_2_amount numeric default 0,
  tax_2_name text,
  tax_total numeric default 0,
  shipping numeric default 0,
  adjustment numeric default 0,
  amount numeric default 0,
  share_token text unique,
  sent_at timestamptz,
  response_name text,
  created_at timestamptz not null default now(),
  -- Photos are references to stored files. The deposit is a percentage of the first option's total.
  photos jsonb not null default '[]',
  deposit_pct numeric,
  response_signature text,
  responded_at timestamptz,
  -- what was agreed to, whatever the office makes of the estimate later
  response_amount numeric,
  -- what they read beside the offer; the office may write on there without another answer
  response_read jsonb,
  -- "accepted" or "declined", as long as the estimate says what the customer read: its status tells later that it is billed
  response text,
  -- the option that the office goes on with until the customer has chosen one
  working_option integer
);
create index if not exists estimates_newest on estimates (owner, created_at desc);
create index if not exists estimates_number on estimates (owner, number);
create index if not exists estimates_customer on estimates (customer_id);
create index if not exists estimates_job on estimates (job_id);
create index if not exists estimates_latest on estimates (created_at desc, id desc);

select wf.name_steps('follow_sending', 'keep_agreed', 'name_customer', 'note_response', 'follow_offer', 'follow_quoted_customer',
  'end_links', 'follow_price');
create or replace trigger before_010_follow_sending before update of sent_at on estimates for each row
  when (new.sent_at is not null and coalesce(new.status, 'draft') = 'draft') execute function wf.follow_sending();
create or replace trigger before_020_freeze_category before insert or update of status on estimates for each row
  when (new.status <> 'draft' and new.category_line is null and new.trade_service_id is not null)
  execute function wf.freeze_category();
create or replace trigger before_030_keep_new_number_free before insert on estimates for each row
  when (new.number <> '' and auth.uid() is not null) execute function wf.keep_number_free();
-- A correction doesn't take another estimate's number.
create or replace trigger before_040_keep_number_free before update of number on estimates for each row
  when (new.number <> '' and new.number is distinct from old.number) execute function wf.keep_number_free();
-- What was made from it goes by its price and taxes.
create or replace trigger before_050_keep_agreed before delete on estimates for each row
  when (current_user = 'authenticated') execute function wf.keep_agreed();
-- What was signed stays as it was signed, and only the customer signs.
create or replace trigger before_060_keep_signed before update on estimates for each row when (current_user = 'authenticated')
  execute function wf.keep_signed('response', 'response_name', 'response_signature', 'responded_at', 'response_amount', 'response_read');
-- Nobody but the signer says that something is signed.
create or replace trigger before_070_keep_unsigned before insert on estimates for each row
  when (current_user = 'authenticated' and num_nonnulls(new.response, new.response_name, new.response_signature, new.responded_at, new.response_read) > 0)
  execute function wf.keep_signed('response', 'response_name', 'response_signature', 'responded_at', 'response_amount', 'response_read');
create or replace trigger before_080_name_customer before insert on estimates for each row
  when (new.customer_id is not null and new.customer_name <> '') execute function wf.name_customer('owner');
create or replace trigger before_090_note_response before insert or update of status on estimates for each row
  when (new.status in ('accepted', 'declined') and current_user <> 'authenticated') execute function wf.note_response();
create or replace trigger before_100_offer_changes before update of options, line_items, amount, deposit_pct, terms_conditions, chosen_option on estimates
  for each row when (old.status in ('accepted', 'declined') and new.status = old.status or old.response is not null)
  execute function wf.follow_offer();
create or replace trigger before_110_other_customer before update of customer_id, customer_name on estimates for each row
  when (wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.follow_quoted_customer();
-- The old link was given to somebody else.
create or replace trigger after_10_end_links after update of customer_id, customer_name on estimates for each row
  when (wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.end_links();
-- Another price may leave something to bill, or nothing.
create or replace trigger after_20_follow_price after update on estimates for each row
  when ((old.options, old.amount, old.chosen_option, old.working_option) is distinct from (new.options, new.amount, new.chosen_option, new.working_option))
  execute function wf.follow_price();
create or replace trigger after_30_give_email after insert or update of customer_id, customer_email on estimates for each row
  when (new.customer_email <> '') execute function wf.give_email();

alter table estimates enable row level security;
create policy "Who sees money reads estimates" on estimates for select using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books writes estimates" on estimates using (owner = any ((select wf.businesses('money'))::uuid[]));

-- What an estimate comes to: the option that the customer chose, else the one that the office went on with, else the first.
create or replace function wf.price_of(offer estimates, option integer) returns numeric language sql immutable as $$
  select coalesce((offer.options -> option ->> 'amount')::numeric, offer.amount)
$$;
create or replace function wf.agreed_option(offer estimates) returns jsonb language sql immutable strict as $$
  select coalesce(offer.options -> coalesce(offer.chosen_option, offer.working_option), offer.options -> 0, to_jsonb(offer))
$$;
-- The lines and sums of that option.
create or replace function wf.sold(offer estimates) returns invoices language sql immutable strict as $$
  select jsonb_populate_record(null::invoices, jsonb_object_agg(name, coalesce(nullif(option -> name, 'null'), given))) from wf.agreed_option(offer) option,
    jsonb_each('{"line_items": [], "sub_total": 0, "discount_pct": 0, "discount_amount": 0, "gst_pct": 0, "gst_amount": 0, "tax_name": null,
      "tax_2_pct": 0, "tax_2_amount": 0, "tax_2_name": null, "tax_total": 0, "shipping": 0, "adjustment": 0, "amount": 0}') known (name, given)
$$;
create or replace function wf.agreed_price(offer estimates) returns numeric language sql immutable strict as $$
  select round(amount, 2) from wf.sold(offer)
$$;
create or replace function wf.net_of(invoice invoices) returns numeric language sql immutable strict as $$
  select round(invoice.amount - coalesce(invoice.gst_amount, 0) - coalesce(invoice.tax_2_amount, 0), 2)
$$;
create or replace function wf.agreed_net(offer estimates) returns numeric language sql immutable strict as $$
  select wf.net_of(wf.sold(offer))
$$;
create or replace function wf.line_name(line jsonb) returns text language sql immutable as $$
  select coalesce(nullif(line ->> 'item', ''), nullif(line ->> 'desc', ''), line ->> 'description', '')
$$;
