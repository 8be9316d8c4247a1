-- The kinds of work that a business chooses from, in the order to show: the platform's own, then what it added itself.
create or replace function wf.kinds_of_work(business uuid) returns table (
  id uuid, trade_key text, key text, trade_en text, trade_fr text, label_en text, label_fr text, own boolean, place bigint
) language plpgsql stable as $$
begin
  return query
  select s.id, s.trade_key, s.key, t.label_en, t.label_fr, s.label_en, s.label_fr, s.client_id is not null,
    row_number() over (order by t.sort, t.key, s.client_id is not null, s.sort, s.label_en)
  from trade_services s join marketplace_trades t on t.key = s.trade_key
  where s.active and t.active and (s.client_id is null or s.client_id = business);
end $$;

-- One list, however long, because callers get only the first thousand rows of anything else.
create or replace function my_trade_services(p_trade text) returns jsonb
language sql stable security definer set search_path = public as $$
  select coalesce(jsonb_agg(to_jsonb(kind) - 'place' order by kind.place), '[]')
  from wf.kinds_of_work(wf.acting_business()) kind
  where wf.person() is not null and (p_trade is null or kind.trade_key = p_trade)
$$;

create or replace function add_trade_service(p_trade text, p_label text) returns jsonb
language plpgsql security definer set search_path = public as $$
declare
  business uuid := wf.acting_business();
  label text := left(trim(p_label), 80);
  added jsonb;
begin
  perform wf.require(business, 'work');
  if coalesce(label, '') = '' then raise exception 'Enter a name for this kind of work.'; end if;
  if not exists (select from marketplace_trades t where t.key = p_trade and t.active) then
    raise exception 'Choose the trade that this kind of work belongs to.';
  end if;
  if not exists (select from wf.kinds_of_work(business) k where k.trade_key = p_trade and lower(k.label_en) = lower(label)) then
    insert into trade_services (client_id, trade_key, key, label_en) values (business, p_trade, 'own_' || md5(lower(label)), label)
    on conflict (client_id, trade_key, key) do update set active = true;
  end if;
  select to_jsonb(k) - 'place' into added from wf.kinds_of_work(business) k
  where k.trade_key = p_trade and lower(k.label_en) = lower(label) order by k.own limit 1;
  return added;
end $$;

-- How many words of a label a text holds; none unless it is more than half of them. Words that go with any trade don't count.
create or replace function wf.words_shared(language regconfig, label text, said text) returns numeric language sql immutable as $$
  select case when avg(held) > 0.5 then sum(held) else 0 end
  from (
    select (word = any (tsvector_to_array(to_tsvector(language, said))))::int as held
    from unnest(tsvector_to_array(ts_delete(to_tsvector(language, label),
      '{repair, replac, instal, servic, upgrad, mainten, répar, remplac, entretien}'::text[]))) word
  ) words
$$;

-- The kind of work that a text speaks of in English or French. A trade's name says more than one word of a service.
create or replace function suggest_classification(p_text text) returns jsonb
language sql stable security definer set search_path = public as $$
  with kinds as (
    select k.*, k.key = 'other' as rest,
      case when k.key = 'other' then 0 else greatest(
        wf.words_shared('english', k.label_en, left(p_text, 2000)), wf.words_shared('french', k.label_fr, left(p_text, 2000))) end as service,
      greatest(wf.words_shared('english', k.trade_en, left(p_text, 2000)), wf.words_shared('french', k.trade_fr, left(p_text, 2000))) as trade
    from wf.kinds_of_work(wf.acting_business()) k
    where wf.person() is not null
  )
  select jsonb_build_object('trade_key', trade_key, 'service_id', case when service > 0 or rest then id end,
    'label', trade_en || case when service > 0 then ' — ' || label_en else '' end)
  from kinds where service + trade > 0
  order by service + 1.5 * trade desc, service > 0 or rest desc, place limit 1
$$;
