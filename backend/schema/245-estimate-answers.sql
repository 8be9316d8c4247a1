-- What customers answer to an estimate by their link, without signing in, and how long that holds. The token in the link is the whole
-- credential.

-- Its prices hold to the end of its last day.
create or replace function wf.has_lapsed(offer estimates) returns boolean language sql stable as $$
  select coalesce(offer.valid_until < wf.today(offer.owner), false)
$$;

-- The options as the customer reads them, without what things cost the business.
create or replace function wf.offered(offer estimates) returns jsonb language sql immutable as $$
  select jsonb_agg(jsonb_build_object('label', option -> 'label', 'line_items', wf.shown_lines(option -> 'line_items'),
    'sub_total', option -> 'sub_total', 'discount_amount', option -> 'discount_amount', 'gst_amount', option -> 'gst_amount',
    'tax_name', option -> 'tax_name', 'tax_2_amount', option -> 'tax_2_amount', 'tax_2_name', option -> 'tax_2_name',
    'shipping', option -> 'shipping', 'adjustment', option -> 'adjustment', 'amount', option -> 'amount') order by place)
  from jsonb_array_elements(case when jsonb_typeof(offer.options) = 'array' and offer.options <> '[]' then offer.options
    -- from before there were options
    else jsonb_build_array(to_jsonb(offer) || '{"label": "Quote"}') end) with ordinality as o (option, place)
$$;

create or replace function wf.read_beside(offer estimates) returns jsonb language sql immutable as $$
  select jsonb_build_object('subject', offer.subject, 'customer_notes', offer.customer_notes)
$$;

-- What a customer agrees to. The office may go on writing while the customer reads.
create or replace function wf.version_of(offer estimates) returns text language sql immutable as $$
  select md5(jsonb_build_array(wf.offered(offer), offer.deposit_pct, offer.terms_conditions, wf.read_beside(offer))::text)
$$;

-- An estimate as its customer compares and answers it. `deposit` is read only by pages that were opened before an update.
create or replace function estimate_public(tok text) returns jsonb
language sql stable security definer set search_path = public as $$
  select jsonb_build_object('id', id, 'company', wf.company(owner), 'number', number, 'valid_until', valid_until, 'lapsed', wf.has_lapsed(e),
    'customer_name', customer_name, 'subject', subject, 'status', status,
    'chosen_option', chosen_option, 'customer_notes', customer_notes, 'response', response, 'response_read', response_read, 'terms_conditions', terms_conditions, 'photos', jsonb_array_length(photos),
    'deposit', round(wf.agreed_price(e) * deposit_pct / 100, 2), 'deposit_pct', deposit_pct, 'version', wf.version_of(e),
    'options', wf.offered(e))
  from estimates e where share_token = tok
$$;

-- Each answer counts once, whichever came first, and none once the estimate is billed.
create or replace function wf.awaits_answer(offer estimates) returns boolean language sql immutable as $$
  select offer.chosen_option is null and coalesce(offer.status, 'draft') not in ('accepted', 'declined', 'invoiced')
$$;

-- A signature as the page draws it; anything else is none.
create or replace function wf.drawn(signature text) returns text language sql immutable as $$
  select case when length(signature) < 200000 and signature ~ '^data:image/png;base64,[A-Za-z0-9+/]+=*$' then signature end
$$;

-- Tells the office of an answer that has just been recorded. Answers whether one has.
create or replace function wf.tell_answer(answered estimates) returns boolean language plpgsql as $$
begin
  if answered.id is null then return false; end if;
  perform wf.tell_office(answered.owner, 'Estimate ' || answered.status || ': ' || coalesce(nullif(answered.customer_name, ''), 'Customer'),
    answered.number, 'view-estimates', of_money => true);
  return true;
end $$;

-- Takes the option that the customer picked. Answers whether it has been recorded: `p_version` is what the customer has read, and
-- nobody agrees to anything else.
create or replace function estimate_choose(tok text, opt integer, p_name text default '', p_signature text default null,
  p_version text default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  answered estimates;
begin
  update estimates e set chosen_option = opt, status = 'accepted', response_name = left(trim(p_name), 200),
    response_signature = wf.drawn(p_signature), responded_at = now(), response_amount = wf.price_of(e, opt),
    response_read = wf.read_beside(e)
  where share_token = tok and wf.awaits_answer(e) and not wf.has_lapsed(e) and wf.version_of(e) = coalesce(p_version, wf.version_of(e))
    and opt >= 0 and opt < greatest(1, case jsonb_typeof(options) when 'array' then jsonb_array_length(options) end)
  returning * into answered;
  return wf.tell_answer(answered);
end $$;

-- Takes a yes or no. Where there is something to choose, a yes names it and comes by the procedure above.
create or replace function estimate_respond(tok text, action text, p_name text default '', p_signature text default null,
  p_version text default null) returns boolean
language plpgsql security definer set search_path = public as $$
declare
  answered estimates;
begin
  update estimates e set status = case action when 'accept' then 'accepted' else 'declined' end,
    response_name = left(trim(p_name), 200), response_signature = wf.drawn(p_signature), responded_at = now(),
    response_amount = case action when 'accept' then wf.price_of(e, 0) end, response_read = wf.read_beside(e)
  where share_token = tok and wf.awaits_answer(e) and wf.version_of(e) = coalesce(p_version, wf.version_of(e))
    and (action = 'decline' or action = 'accept' and not wf.has_lapsed(e) and coalesce(jsonb_array_length(options), 0) <= 1)
  returning * into answered;
  return wf.tell_answer(answered);
end $$;

-- Whether an estimate still says what its customer answered. The office may take out what they left, but offer nothing new.
create or replace function wf.still_says(offer estimates, answered estimates) returns boolean language sql immutable as $$
  select (offer.deposit_pct, offer.terms_conditions) is not distinct from (answered.deposit_pct, answered.terms_conditions)
    and not exists (select jsonb_array_elements(wf.offered(offer)) except select jsonb_array_elements(wf.offered(answered)))
    and (coalesce(answered.response, answered.status) = 'declined'
      or wf.offered(offer) -> coalesce(offer.chosen_option, 0) = wf.offered(answered) -> coalesce(answered.chosen_option, 0))
$$;

-- An answer holds for what the customer read. An estimate that says something else waits for another; the paper goes on to say what
-- they answered before.
create or replace function wf.follow_offer() returns trigger language plpgsql as $$
begin
  if wf.still_says(new, old) then return new; end if;
  new.response := null;
  new.working_option := coalesce(new.chosen_option, new.working_option);
  new.chosen_option := null;
  if new.status in ('accepted', 'declined') then new.status := 'sent'; end if;
  return new;
end $$;

-- While it is billed, the status doesn't say what the customer answered.
create or replace function wf.note_response() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' or new.status is distinct from old.status then new.response := new.status; end if;
  return new;
end $$;
