-- Customers, what is sold to them, and the money they owe and pay. Estimates and expenses have files of their own.

-- The people and companies a business works for. Documents name them by id, or by their name alone. The link to a customer's own
-- account shows what they were billed, so only those who see money read it.
create table if not exists private.customers (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  name text not null,
  customer_type text default 'business',
  salutation text,
  first_name text,
  last_name text,
  company text,
  job_title text,
  email text,
  phone text,
  mobile text,
  website text,
  address text,
  city text,
  province text,
  postal_code text,
  country text,
  ship_address text,
  ship_city text,
  ship_province text,
  ship_postal text,
  ship_country text,
  currency text,
  payment_terms text,
  payment_method text,
  gst_number text,
  tax_exempt boolean default false,
  opening_balance numeric,
  credit_limit numeric,
  customer_ref text,
  industry text,
  source text,
  notes text,
  sms_consent boolean default false,
  sms_consent_at timestamptz,
  portal_token text unique,
  created_at timestamptz not null default now(),
  -- The one that their pages were last read in; letters follow it.
  language text
);
-- The id of the estimate or invoice that put them on file, and behind it the address that it gave them.
alter table private.customers add column if not exists email_from text;
create index if not exists customers_name on private.customers (owner, lower(name));
-- With this a record can name only customers of its own business.
create unique index if not exists customers_of_business on private.customers (id, owner);

create or replace function wf.as_sought(name text) returns text language sql immutable as $$ select left(lower(trim(name)), 500) $$;
create index if not exists customers_sought on private.customers (owner, wf.as_sought(name));

select wf.name_steps('keep_portal_token', 'stamp_sms_consent', 'follow_customer_name', 'keep_former_name', 'follow_customer_email', 'log_activity');
create or replace trigger before_10_claim_portal_token before insert on private.customers for each row
  when (new.portal_token is not null and auth.uid() is not null) execute function wf.keep_portal_token();
create or replace trigger before_20_keep_portal_token before update on private.customers for each row
  when (old.portal_token is distinct from new.portal_token and auth.uid() is not null) execute function wf.keep_portal_token();
create or replace trigger before_30_stamp_sms_consent before update on private.customers for each row execute function wf.stamp_sms_consent();
-- What isn't finished follows the new name.
create or replace trigger after_10_follow_customer_name after update of name on private.customers for each row
  when (old.name is distinct from new.name) execute function wf.follow_customer_name();
-- An older record may have meant the one who had the name.
create or replace trigger after_20_keep_deleted_name after delete on private.customers for each row execute function wf.keep_former_name();
-- Whoever gets another name may have been meant by the old one.
create or replace trigger after_30_keep_former_name after update of name on private.customers for each row
  when (wf.as_sought(old.name) <> wf.as_sought(new.name)) execute function wf.keep_former_name();
-- Papers that say how to reach them say so correctly.
create or replace trigger after_40_follow_customer_email after update of email on private.customers for each row
  when (old.email <> '' and old.email is distinct from new.email) execute function wf.follow_customer_email();
-- The office reads in the trail who it was.
create or replace trigger after_50_log_activity after insert or update or delete on private.customers for each row when (auth.uid() is not null)
  execute function wf.log_activity('owner', 'name', 'Customer');

alter table private.customers enable row level security;
create policy "The office reads customers" on private.customers for select using (owner = any ((select wf.businesses('read'))::uuid[]));
create policy "The office adds customers" on private.customers for insert with check (owner = any ((select wf.businesses('work'))::uuid[]));
create policy "The office changes customers" on private.customers for update using (owner = any ((select wf.businesses('work'))::uuid[]));
create policy "Who sees money deletes customers" on private.customers for delete using (owner = any ((select wf.businesses('money'))::uuid[]));

-- The names that customers have given up, for another one or because somebody deleted their record.
create table if not exists private.former_names (
  owner uuid not null references private.profiles on delete cascade,
  name text not null,
  customer uuid not null,
  until timestamptz not null default now(),
  primary key (owner, name, customer)
);
alter table private.former_names enable row level security;
create or replace function wf.keep_former_name() returns trigger language plpgsql security definer set search_path = public as $$
begin
  insert into private.former_names (owner, name, customer) select old.owner, wf.as_sought(old.name), old.id
  from private.profiles where id = old.owner -- the business may be on its way out, too
  on conflict (owner, name, customer) do update set until = now();
  return null;
end $$;

-- A record that names nobody on file may mean the customer of its name: not if another one had that name when it was written. This is
-- since when a customer's name means nobody else.
create or replace function told.name_since(customer private.customers) returns timestamptz
language sql stable security definer set search_path = public as $$
  select max(until) from private.former_names f
  where f.owner = name_since.customer.owner and f.name = wf.as_sought(name_since.customer.name) and f.customer <> name_since.customer.id
$$;

-- Whom a name means that was written then, long ago where nobody knows when: the only customer who has it.
create or replace function wf.customer_meant(business uuid, called text, written timestamptz default now()) returns uuid
language sql stable security definer set search_path = public as $$
  select min(c.id::text)::uuid from private.customers c where owner = business and wf.as_sought(name) = wf.as_sought(called)
  having count(*) = 1 and bool_or(told.name_since(c) > coalesce(written, '-infinity')) is not true
$$;
revoke execute on function wf.customer_meant, wf.keep_former_name from public, anon, authenticated;

select wf.show('customers', 'portal_token', 'owner = any ((select wf.businesses(''books''))::uuid[])');

-- The moment of a consent is the database's to tell.
create or replace function wf.stamp_sms_consent() returns trigger language plpgsql as $$
begin
  if new.sms_consent is distinct from old.sms_consent then
    new.sms_consent_at := case when new.sms_consent then now() end;
  end if;
  return new;
end $$;

-- A link that a customer already has keeps working until it is turned off. Nobody makes one who may not see what it shows.
create or replace function wf.keep_portal_token() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' and old.portal_token <> new.portal_token then
    raise exception 'This customer already has an account link. Reload the page to see it.' using errcode = '42501';
  end if;
  perform wf.require(new.owner, 'books');
  return new;
end $$;

-- `by_name` is how people look names up: capitals make no difference. The index above answers its first rows.
create or replace function list_customers(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select id, name, company, email, phone, mobile, city, province, lower(name) as by_name, null as state,
      wf.words(name, company, email, phone, mobile, city || ',', province) as words
    from customers where owner = $1
  $list$, '{by_name, email, city}', '{id}', p_owner, p_today, p_asked)
$$;

-- The catalogue of work and materials that documents are written from.
create table if not exists items (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  name text not null,
  sku text,
  category text,
  description text,
  item_type text,
  unit text,
  rate numeric default 0,
  cost_price numeric,
  tax_pct numeric default 0,
  is_gst_eligible boolean default true,
  is_pst_eligible boolean default true,
  tax_mode text default 'standard',
  is_active boolean default true,
  track_inventory boolean default false,
  material_id uuid,
  bundle_items jsonb
);
create index if not exists items_name on items (owner, lower(name));
create index if not exists items_material on items (material_id) where material_id is not null;

alter table items enable row level security;
create policy "The office reads the catalogue" on items for select using (owner = any ((select wf.businesses('read'))::uuid[]));
create policy "The office keeps the catalogue" on items using (owner = any ((select wf.businesses('work'))::uuid[]));

-- The catalogue in the same way. What a package holds is read when somebody opens it.
create or replace function list_items(p_owner uuid, p_today date, p_asked jsonb) returns jsonb language sql stable as $$
  select wf.portion($list$
    select id, name, sku, category, description, item_type, rate, cost_price, tax_pct, is_gst_eligible, is_pst_eligible,
      is_active, track_inventory, material_id, lower(name) as by_name, null as state,
      wf.words(name, item_type, sku, category, description, wf.words(rate),
        case when is_active is false then 'inactive' else 'active' end) as words
    from items where owner = $1
  $list$, '{by_name, sku, category, rate}', '{id}', p_owner, p_today, p_asked)
$$;

-- Templates that invoices are made from whenever `next_run` has come.
create table if not exists recurring_invoices (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  customer_name text,
  category text,
  subject text,
  line_items jsonb,
  amount numeric,
  gst_pct numeric,
  pst_pct numeric,
  frequency text,
  next_run date,
  last_created date,
  active boolean not null default true,
  -- The customer's record, as names change, and the day of the month that the runs keep to where a month has it.
  customer_id uuid references private.customers on delete set null,
  run_day smallint,
  created_at timestamptz not null default now()
);
create index if not exists recurring_invoices_due on recurring_invoices (owner, next_run);
create index if not exists recurring_invoices_customer on recurring_invoices (customer_id);

alter table recurring_invoices enable row level security;
create policy "Who sees money reads recurring invoices" on recurring_invoices for select
  using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books writes recurring invoices" on recurring_invoices
  using (owner = any ((select wf.businesses('money'))::uuid[]));

-- The templates that have come due, for whoever may write their invoices.
create or replace function due_recurring(p_owner uuid, p_today date) returns setof recurring_invoices language sql stable as $$
  select * from recurring_invoices where owner = p_owner and active and next_run <= p_today and wf.may(p_owner, 'money') order by next_run, id
$$;

-- Customers are known by their record. Where one of the two has none, because it was deleted or nobody had looked for it yet, their name
-- tells.
create or replace function wf.is_someone_else(customer uuid, called text, before uuid, called_before text) returns boolean language sql immutable as $$
  select case when customer is not null and before is not null then customer <> before
    else wf.as_sought(called_before) <> '' and wf.as_sought(called_before) is distinct from wf.as_sought(called) end
$$;

-- Numbers may repeat: a page that can't reach the counter falls back on the last one it knew.
create table if not exists invoices (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  number text,
  customer_id uuid references private.customers on delete set null,
  customer_name text,
  customer_email text,
  customer_address text,
  customer_phone text,
  order_number text,
  status text not null default 'draft',
  issued_on date,
  due_on date,
  paid_on date,
  terms text,
  salesperson text,
  subject text,
  description text,
  job_id uuid,
  trade_service_id uuid,
  trade_key text,
  classified_by text,
  category_line text,
  customer_notes text,
  terms_conditions text,
  line_items jsonb not null default '[]',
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
  amount numeric not null default 0,
  amount_paid numeric not null default 0,
  payment_method text,
  pay_url text,
  attachments jsonb default '[]',
  share_token text unique,
  sent_at timestamptz,
  reminded_at timestamptz,
  created_at timestamptz not null default now(),
  -- An invoice names the template that it was made from and the period that it bills, so that no period is billed twice.
  recurring_id uuid references recurring_invoices on delete set null,
  recurring_period date,
  -- An invoice may have received more than its ledger holds: it was marked as paid. That came in on one day, whatever was
  -- paid since.
  marked_on date,
  -- What deposits asked for and is taken off this invoice. A copy of it asks for the whole again.
  less_billed numeric,
  -- What its customer doesn't owe any more: it went back to the card, and locked books keep the figures of the invoice.
  not_owed numeric not null default 0,
  -- How much of what went back the office has taken off the invoice itself since.
  seen_to numeric not null default 0,
  unique (id, owner)
);
create index if not exists invoices_newest on invoices (owner, issued_on desc);
create index if not exists invoices_number on invoices (owner, number);
create index if not exists invoices_customer on invoices (customer_id);
create index if not exists invoices_job on invoices (job_id);
create unique index if not exists invoices_period on invoices (recurring_id, recurring_period);
-- What isn't settled by either question. After ten years that is one invoice in a hundred, and the index holds no others.
create index if not exists invoices_unsettled on invoices (owner, due_on) include (amount, amount_paid, not_owed, status)
  where status <> 'paid' or amount - amount_paid - not_owed > 0.005;
-- The index holds all that is added up, so that no invoice needs to be read for its sum.
create index if not exists invoices_paid_on on invoices (owner, paid_on) include (amount, amount_paid, status);
create index if not exists invoices_came_in on invoices (owner, (coalesce(paid_on, issued_on)) desc, created_at desc, id desc)
  include (payment_method) where amount_paid > 0;
-- These lists begin with the latest of all businesses.
create index if not exists invoices_latest on invoices (issued_on desc, created_at desc, id desc);
create index if not exists invoices_first on invoices (owner, created_at);
create index if not exists invoices_received on invoices (owner, id) include (job_id, marked_on, paid_on, issued_on, amount_paid);

select wf.name_steps('follow_money', 'freeze_category', 'guard_pay_url', 'keep_deposit', 'keep_locked_mark', 'keep_locked_payments',
  'keep_locked_taxes', 'keep_number_free', 'keep_payable', 'leave_billing', 'follow_invoiced_customer', 'end_links', 'follow_correction',
  'follow_void', 'hand_over_receipt', 'log_activity', 'follow_new_invoice', 'receipt_for_paid', 'give_email');
-- At another price an invoice may be paid, or no longer.
create or replace trigger before_010_follow_amount before update of amount on invoices for each row
  when (old.amount is distinct from new.amount and old.status = new.status and old.status not in ('void', 'cancelled'))
  execute function wf.follow_money();
-- Each payment may settle an invoice.
create or replace trigger before_020_follow_payment before update of amount_paid, not_owed, seen_to on invoices for each row
  when (old.status = new.status and old.status not in ('void', 'cancelled')) execute function wf.follow_money();
-- Sent or restored, it may have nothing left to pay.
create or replace trigger before_025_follow_sending before update of status on invoices for each row
  when (new.status = 'unpaid' and old.status <> 'unpaid') execute function wf.follow_money();
create or replace trigger before_030_freeze_category before insert or update of status on invoices for each row
  when (new.status <> 'draft' and new.category_line is null and new.trade_service_id is not null)
  execute function wf.freeze_category();
create or replace trigger before_040_guard_new_pay_url before insert on invoices for each row when (new.pay_url <> '')
  execute function wf.guard_pay_url();
create or replace trigger before_050_guard_pay_url before update of pay_url on invoices for each row
  when (new.pay_url <> '' and new.pay_url is distinct from old.pay_url) execute function wf.guard_pay_url();
-- Changes that follow from deleting a customer, a job or the whole business pass.
create or replace trigger before_060_keep_books_locked before insert or update or delete on invoices for each row when (pg_trigger_depth() = 0)
  execute function wf.keep_books_locked('owner', 'issued_on', 'status', 'amount_paid', 'payment_method', 'paid_on', 'pay_url',
    'customer_email', 'share_token', 'sent_at', 'reminded_at', 'category_line', 'due_on', 'marked_on', 'not_owed', 'seen_to');
-- Nobody would ask for the part that a later invoice has taken off.
create or replace trigger before_070_keep_deposit before delete on invoices for each row
  when (current_user = 'authenticated') execute function wf.keep_deposit();
-- A deposit that became void, another sum or other lines would be taken off wrongly. A discount there concerns that invoice alone.
create or replace trigger before_080_keep_deposit_valid before update of sub_total, line_items, status on invoices for each row
  when (current_user = 'authenticated' and (old.sub_total <> new.sub_total or new.status in ('void', 'cancelled') and old.status not in ('void', 'cancelled')
    or jsonb_path_query_array(old.line_items, '$[*] ? (exists (@.bills)).amount') <> jsonb_path_query_array(new.line_items, '$[*] ? (exists (@.bills)).amount')))
  execute function wf.keep_deposit();
-- Money of a locked day stays as it was reported, also where no payment tells of it.
create or replace trigger before_100_keep_locked_mark before update of amount_paid, paid_on, marked_on on invoices for each row
  when (current_user = 'authenticated' and (old.amount_paid, old.paid_on, old.marked_on) is distinct from (new.amount_paid, new.paid_on, new.marked_on))
  execute function wf.keep_locked_mark();
create or replace trigger before_110_keep_locked_payments before delete on invoices for each row when (pg_trigger_depth() = 0)
  execute function wf.keep_locked_payments();
-- Locked books keep the status, where reports go by it: what is called off was never sold, and an invoice that all was paid ahead of names its
-- taxes once it is sent.
create or replace trigger before_120_keep_locked_status before update of status on invoices for each row
  when (pg_trigger_depth() = 0 and ((old.status in ('void', 'cancelled')) <> (new.status in ('void', 'cancelled'))
    or (old.status = 'draft') <> (new.status = 'draft') and new.amount = 0 and new.less_billed > 0))
  execute function wf.keep_books_locked('owner', 'issued_on');
create or replace trigger before_130_keep_locked_taxes before update of amount, gst_amount, tax_2_amount on invoices for each row
  when (pg_trigger_depth() = 0 and (old.amount, old.gst_amount, old.tax_2_amount) is distinct from (new.amount, new.gst_amount, new.tax_2_amount))
  execute function wf.keep_locked_taxes();
-- Nobody adds money to a locked day by writing an invoice.
create or replace trigger before_140_keep_new_mark_locked before insert on invoices for each row
  when (current_user = 'authenticated' and new.amount_paid <> 0) execute function wf.keep_locked_mark();
create or replace trigger before_150_keep_new_number_free before insert on invoices for each row
  when (new.number <> '' and auth.uid() is not null and current_user not in ('anon', 'authenticated')) execute function wf.keep_number_free();
-- A correction doesn't take another invoice's number.
create or replace trigger before_160_keep_number_free before update of number on invoices for each row
  when (new.number <> '' and new.number is distinct from old.number) execute function wf.keep_number_free();
-- Somebody may be paying on the card service's page right now.
create or replace trigger before_170_keep_payable before delete on invoices for each row when (pg_trigger_depth() = 0)
  execute function wf.keep_payable();
-- Whoever takes the invoice of a plan's visit back makes the next one.
create or replace trigger before_180_leave_billing before delete on invoices for each row execute function wf.leave_billing();
-- Somebody also makes the next one where the invoice of a plan's visit becomes void.
create or replace trigger before_190_leave_void_billing before update of status on invoices for each row
  when (new.status in ('void', 'cancelled') and old.status not in ('void', 'cancelled')) execute function wf.leave_billing();
-- The paper's new customer hasn't been sent it, and opens it by a link of their own.
create or replace trigger before_200_other_customer before update of customer_id, customer_name on invoices for each row
  when (wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.follow_invoiced_customer();
-- The old link was given to somebody else.
create or replace trigger after_10_end_links after update of customer_id, customer_name on invoices for each row
  when (wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.end_links();
-- What the office corrects on a line changes what is left to bill.
create or replace trigger after_20_follow_correction after update of amount, line_items, job_id on invoices for each row
  when ((old.amount, old.line_items, old.job_id) is distinct from (new.amount, new.line_items, new.job_id)) execute function wf.follow_correction();
-- A void invoice asks for nothing, and a restored one asks again.
create or replace trigger after_30_follow_void after update of status on invoices for each row
  when ((old.status in ('void', 'cancelled')) <> (new.status in ('void', 'cancelled'))) execute function wf.follow_void();
create or replace trigger after_40_hand_over_receipt after update of customer_id, customer_name on invoices for each row
  when (new.customer_id is not null and new.customer_id is distinct from old.customer_id
    or wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.hand_over_receipt();
-- The office reads in the trail who it was.
create or replace trigger after_50_log_activity after insert or update or delete on invoices for each row when (auth.uid() is not null)
  execute function wf.log_activity('owner', 'number', 'Invoice');
-- What somebody writes by hand for a visit counts to its price.
create or replace trigger after_60_follow_new_invoice after insert on invoices for each row
  when (new.job_id is not null and current_user = 'authenticated') execute function wf.follow_new_invoice();
create or replace trigger after_70_receipt_for_paid after update on invoices for each row
  when (old.status <> 'paid' and new.status = 'paid') execute function wf.receipt_for_paid();
create or replace trigger after_80_give_email after insert or update of customer_id, customer_email on invoices for each row
  when (new.customer_email <> '') execute function wf.give_email();

alter table invoices enable row level security;
create policy "Who sees money reads invoices" on invoices for select using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books writes invoices" on invoices using (owner = any ((select wf.businesses('money'))::uuid[]));

-- Where customers pay is up to who manages the business, on a single invoice, too. Everybody else takes a link that it has used.
create or replace function wf.guard_pay_url() returns trigger language plpgsql security definer set search_path = public as $$
begin
  if auth.uid() is null or wf.may(new.owner, 'manage')
    or exists (select from client_settings where client_id = new.owner and trim(default_pay_url) = trim(new.pay_url))
    or exists (select from invoices where owner = new.owner and trim(pay_url) = trim(new.pay_url)) then return new; end if;
  raise exception 'Only who manages the business can change where its customers pay. Keep the payment link from Settings, or leave it empty.'
    using errcode = '42501';
end $$;

-- An issued document keeps the kind of work as it was called then.
create or replace function wf.freeze_category() returns trigger language plpgsql security definer set search_path = public as $$
begin
  select t.label_en || case when s.key = 'other' then '' else ' — ' || s.label_en end into new.category_line
  from trade_services s join marketplace_trades t on t.key = s.trade_key where s.id = new.trade_service_id;
  return new;
end $$;

-- What was received for an invoice, one row a payment.
create table if not exists invoice_payments (
  id uuid primary key default gen_random_uuid(),
  invoice_id uuid not null,
  owner uuid not null references private.profiles on delete cascade,
  amount numeric not null,
  method text,
  paid_on date,
  note text,
  recorded_by uuid,
  created_at timestamptz not null default now(),
  invoice_amount numeric,
  balance_after numeric,
  -- the payment that this went back of, or came in again for: the two belong together
  returned_of uuid references invoice_payments on delete cascade,
  connection_fee numeric,
  foreign key (invoice_id, owner) references invoices (id, owner) on delete cascade
);
create index if not exists invoice_payments_returned on invoice_payments (returned_of) where returned_of is not null;
create index if not exists invoice_payments_invoice on invoice_payments (invoice_id, created_at);
create index if not exists invoice_payments_newest on invoice_payments (owner, paid_on desc);

select wf.name_steps('date_payment', 'note_balance', 'correct_balances');
-- Books and reports go by the day of each payment.
create or replace trigger before_05_date_payment before insert or update on invoice_payments for each row when (new.paid_on is null)
  execute function wf.date_payment();
-- What the card service tells of came in or went back, whatever the office has locked.
create or replace trigger before_10_keep_books_locked before insert or update or delete on invoice_payments for each row
  when (pg_trigger_depth() = 0 and auth.uid() is not null)
  execute function wf.keep_books_locked('owner', 'paid_on', 'connection_fee', 'invoice_amount', 'balance_after');
create or replace trigger before_20_note_balance before insert on invoice_payments for each row when (new.balance_after is null)
  execute function wf.note_balance();
create or replace trigger after_10_correct_balances after update of amount or delete on invoice_payments for each row
  execute function wf.correct_balances();

alter table invoice_payments enable row level security;
create policy "Who sees money reads payments" on invoice_payments for select using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books records payments" on invoice_payments using (owner = any ((select wf.businesses('money'))::uuid[]));

-- Money received, typed by hand or issued for a paid invoice. It outlives the invoice.
create table if not exists sales_receipts (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  number text,
  customer_id uuid references private.customers on delete set null,
  customer_name text,
  received_on date,
  method text,
  note text,
  source_invoice_id uuid unique,
  sub_total numeric,
  gst_pct numeric,
  gst_amount numeric,
  pst_pct numeric,
  tax_2_amount numeric,
  tax_mode text,
  amount numeric not null
);
create index if not exists sales_receipts_newest on sales_receipts (owner, received_on desc);
create index if not exists sales_receipts_customer on sales_receipts (customer_id);

select wf.name_steps('end_links');
-- The receipts of invoices say again what those say.
create or replace trigger before_10_keep_books_locked before insert on sales_receipts for each row
  when (pg_trigger_depth() = 0 and new.source_invoice_id is null) execute function wf.keep_books_locked('owner', 'received_on');
-- Of a locked receipt only the wording may still change.
create or replace trigger before_20_keep_receipt_locked before update or delete on sales_receipts for each row
  when (pg_trigger_depth() = 0 and old.source_invoice_id is null)
  execute function wf.keep_books_locked('owner', 'received_on', 'customer_id', 'customer_name', 'number', 'method', 'note');
-- Without its invoice a receipt would count as a sale of its own.
create or replace trigger before_30_keep_invoice_locked before update of source_invoice_id on sales_receipts for each row
  when (old.source_invoice_id is distinct from new.source_invoice_id) execute function wf.keep_books_locked('owner', 'received_on');
-- The old link was given to somebody else.
create or replace trigger after_10_end_links after update of customer_id, customer_name on sales_receipts for each row
  when (wf.is_someone_else(new.customer_id, new.customer_name, old.customer_id, old.customer_name)) execute function wf.end_links();

alter table sales_receipts enable row level security;
create policy "Who sees money reads receipts" on sales_receipts for select using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "Who keeps the books writes receipts" on sales_receipts using (owner = any ((select wf.businesses('money'))::uuid[]));

-- Links given to customers, one row each time the share dialog opens; several may carry the token of one document.
create table if not exists document_shares (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  doc_type text not null,
  doc_id uuid,
  doc_number text,
  recipient_name text,
  recipient_email text,
  -- none once the link has ended
  share_token text,
  created_by uuid,
  shared_at timestamptz not null default now(),
  viewed_at timestamptz,
  view_count integer not null default 0
);
create index if not exists document_shares_token on document_shares (share_token);
create index if not exists document_shares_newest on document_shares (owner, shared_at desc);
create index if not exists document_shares_document on document_shares (doc_id);

alter table document_shares enable row level security;
create policy "Who sees money reads shared links" on document_shares for select using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "People see the links they shared" on document_shares for select
  using (created_by = (select wf.person()) and owner = any ((select wf.businesses('read'))::uuid[]));
-- A receipt has no link but this one: whoever makes it can read the receipt.
create policy "The office shares documents" on document_shares for insert with check (owner = any ((select wf.businesses('work'))::uuid[])
  and (doc_type <> 'receipt' or owner = any ((select wf.businesses('books'))::uuid[])));
create policy "The office notes who got a link" on document_shares for update using (owner = any ((select wf.businesses('work'))::uuid[]));
revoke insert, update on document_shares from anon, authenticated;
grant insert (id, owner, doc_type, doc_id, doc_number, recipient_name, recipient_email, share_token, created_by, shared_at),
  update (recipient_email) on document_shares to authenticated;

-- What somebody asked for on a business's public request page. Only that page's procedure makes them.
create table if not exists quote_requests (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  created_at timestamptz not null default now(),
  customer_name text not null,
  email text not null,
  phone text,
  address text,
  service text not null,
  message text,
  homeowner_code text,
  trade_key text,
  trade_service_id uuid,
  status text not null default 'new' check (status in ('new', 'contacted', 'quoted', 'closed')),
  from_home_file boolean not null default false
);
create index if not exists quote_requests_newest on quote_requests (owner, created_at desc);
create index if not exists quote_requests_from_homes on quote_requests (owner) where from_home_file;

select wf.name_steps('introduce');
create or replace trigger after_10_introduce after insert on quote_requests for each row when (new.homeowner_code is not null)
  execute function wf.introduce();

alter table quote_requests enable row level security;
create policy "The office reads requests" on quote_requests for select using (owner = any ((select wf.businesses('read'))::uuid[]));
create policy "The office answers requests" on quote_requests for update using (owner = any ((select wf.businesses('work'))::uuid[]));
create policy "The office deletes requests" on quote_requests for delete using (owner = any ((select wf.businesses('work'))::uuid[]));
revoke insert, update on quote_requests from anon, authenticated;
grant update (status, trade_key, trade_service_id) on quote_requests to authenticated;

-- Documents that the platform's people post for a business.
create table if not exists reports (
  id uuid primary key default gen_random_uuid(),
  owner uuid not null references private.profiles on delete cascade,
  title text not null,
  period text,
  file_path text,
  file_url text,
  created_at timestamptz not null default now()
);
create index if not exists reports_newest on reports (owner, created_at desc);

alter table reports enable row level security;
create policy "Who sees money reads reports" on reports for select using (owner = any ((select wf.businesses('books'))::uuid[]));
create policy "Operators post reports" on reports
  using ((select wf.operator()) and owner = any ((select wf.businesses('read'))::uuid[]));

-- The next number of a business's invoices or estimates. Each is given out once, and those in use are passed over.
-- For procedures, which check the caller's right themselves.
create or replace function wf.take_number(business uuid, kind text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  settings client_settings;
  prefix text;
  n integer;
  made text;
begin
  insert into client_settings (client_id) values (business) on conflict do nothing;
  select * into settings from client_settings where client_id = business for update;
  prefix := case kind when 'invoice' then coalesce(settings.invoice_prefix, 'INV-') else coalesce(settings.estimate_prefix, 'EST-') end;
  n := coalesce(case kind when 'invoice' then settings.next_invoice_no else settings.next_estimate_no end, 1);
  loop
    made := prefix || lpad(n::text, greatest(6, length(n::text)), '0');
    exit when case kind when 'invoice' then not exists (select from invoices where owner = business and number = made)
      else not exists (select from estimates where owner = business and number = made) end;
    n := n + 1;
  end loop;
  if kind = 'invoice' then update client_settings set next_invoice_no = n + 1 where client_id = business;
  else update client_settings set next_estimate_no = n + 1 where client_id = business; end if;
  return jsonb_build_object('n', n, 'number', made);
end $$;
revoke execute on function wf.take_number from public, anon, authenticated;

create or replace function allocate_invoice_no(p_owner uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  if p_owner is distinct from wf.crew_of()
    or not exists (select from client_settings where client_id = p_owner and worker_can_invoice)
  then
    perform wf.require(p_owner, 'money');
  end if;
  return wf.take_number(p_owner, 'invoice');
end $$;

create or replace function allocate_estimate_no(p_owner uuid) returns jsonb
language plpgsql security definer set search_path = public as $$
begin
  perform wf.require(p_owner, 'money');
  return wf.take_number(p_owner, 'estimate');
end $$;

-- A number that somebody typed is free when an invoice or estimate takes it, also where two type the same at once: the second waits here.
-- Pages give new estimates the number that is next: where somebody has typed that one meanwhile, it is the one after. Invoices that older pages
-- write themselves may repeat one.
create or replace function wf.keep_number_free() returns trigger language plpgsql security definer set search_path = public as $$
declare
  is_taken boolean;
begin
  perform pg_advisory_xact_lock(hashtextextended(tg_table_name || new.owner, 0));
  execute format('select exists (select from %I where owner = $1 and number = $2 and id <> $3)', tg_table_name)
  into is_taken using new.owner, new.number, new.id;
  if is_taken and tg_op = 'INSERT' and tg_table_name = 'estimates' then
    new.number := wf.take_number(new.owner, 'estimate') ->> 'number';
  elsif is_taken then
    raise exception 'There is an % % already. Enter another number.', rtrim(tg_table_name, 's'), new.number;
  end if;
  return new;
end $$;
