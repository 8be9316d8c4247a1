/*
 * Keeps which homeowner jobs a business wants and saves the form in three steps: trades and
 * region, kinds of work, towns. `read` collects everything at once, and `draw` fills the form just
 * when nothing is unsaved, remembering in `before` and `lists` what it said then. Each edit raises
 * `changes`. `save` sends the parts that differ from `before`, with their lists merged onto what
 * colleagues have stored by now, and stops at the first step that fails. Terms and the choice of
 * emails are stored at once and don't wait for it.
 */
import { managesBusiness } from '../../business/managing'
import { changesTo } from '../../core/changes'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { alsoHalfDone } from '../../core/half-done'
import { $, say } from '../../core/page'
import { pageAll } from '../../core/reading'
import { view } from '../../core/view'
import { counted } from '../words'
import { type ChangedList, changedList } from './changed-list'
import type { Readiness, Stored } from './stored'
import { accept, readTerms, showPrices, showStatus, withdraw } from './terms'
import { does, fill, showWork, tickedTrades } from './wishes-form'

/** What somebody has changed and not saved. */
let changes = 0
/** What the form said when it was filled. */
let before: Partial<ReturnType<typeof entered>> = {}
/** The lists in it, of which colleagues may have changed other entries since. */
let lists: Record<'trades' | 'services' | 'cities', ChangedList>

/** Which jobs of homeowners a business wants to be sent, and on what terms. */
const wishes = view<Stored>({
  id: 'mkt-panel',
  unread: 'What you told us about homeowner jobs could not be loaded, so it can’t be changed now.',
  read,
  // With unsaved changes the form, `before` and `lists` stay untouched while prices and status are
  // still brought up to date. The starting point must belong to the filling that somebody edited.
  draw(stored) {
    if (!changes) {
      fill(stored)
      // Taken from the form after filling, not from the stored data, so that both sides of the
      // later comparison went through the same trimming and sorting.
      before = entered()
      lists = {
        trades: changedList(stored.wanted ?? []),
        services: changedList(stored.does),
        cities: changedList(stored.area.cities),
      }
      // What is ticked for a business that never chose its trades isn't stored.
      if (!stored.wanted) delete before.profile
    }
    $('mkt-save')!.hidden = !managesBusiness()
    showPrices(stored)
    showStatus(stored)
  },
  blank() {
    for (const place of ['mkt-trades', 'mkt-services', 'mkt-area', 'mkt-bands']) $(place)!.replaceChildren()
  },
  respond: {
    // The work list depends on the ticked trades and is drawn anew. `does` survives that, so ticks
    // of other trades aren't lost.
    trade(_id, stored) {
      changed()
      showWork(stored)
    },
    service(_id, _stored, box) {
      changed()
      const { value, checked } = box as HTMLInputElement
      if (checked) does.add(value)
      else does.delete(value)
    },
    // Stored right away and not counted as a change, so the button to save doesn't ask for it.
    mailJobs: (_id, _stored, box) => switchMails(box as HTMLInputElement),
    saveWishes: save,
    acceptJobs: accept,
    withdrawFromJobs: withdraw,
  },
  wire(element) {
    // `toggle` doesn't bubble, so the listener sits on the element itself. `wishes.data` is looked
    // up at that moment, since it may not be loaded when this is set up.
    $('mkt-terms-doc')!.addEventListener('toggle', () => readTerms(wishes.data))
    // Covers the text fields of the area alone. The box for emails lies outside the grid and the
    // ticks have their own answers above, so none is counted twice.
    element.addEventListener('input', ({ target }) => (target as Element).closest('#mkt-area .grid') && changed())
  },
})

alsoHalfDone(() => changes > 0)

async function read(business: string): Promise<Stored> {
  // The reads run side by side, and one that fails makes the whole reading fail, so the form is
  // never filled from a part of it. The services come in pages; ordering by `id` last settles
  // ties, without which an entry could be skipped or come twice between two pages.
  const [told, trades, services, prices, mails, readiness, accepted] = await Promise.all([
    readTold(business),
    supa
      .from('marketplace_trades')
      .select('key, label_en, label_fr, pack')
      .eq('active', true)
      .order('sort')
      .throwOnError(),
    pageAll((from, to) =>
      supa
        .from('trade_services')
        .select('id, trade_key, label_en, label_fr')
        .eq('active', true)
        .is('client_id', null)
        .order('trade_key')
        .order('sort')
        .order('id')
        .range(from, to),
    ),
    supa.rpc('marketplace_fee_schedule').throwOnError(),
    supa.rpc('marketplace_email_jobs_setting').throwOnError(),
    supa.rpc('my_marketplace_readiness').throwOnError(),
    supa.rpc('marketplace_acceptance', { p_client: business }).throwOnError(),
  ])
  // Emails count as on unless the answer is exactly false.
  return {
    ...told,
    trades: trades.data,
    services,
    prices: prices.data,
    mails: mails.data !== false,
    readiness: readiness.data,
    accepted: accepted.data,
  }
}

/** What a business told about itself. */
async function readTold(business: string): Promise<Pick<Stored, 'wanted' | 'pack' | 'does' | 'area'>> {
  // A business without a row in the settings is no error: `maybeSingle` gives null, and the
  // defaults below apply.
  const [{ data: known }, chosen] = await Promise.all([
    supa
      .from('client_settings')
      .select(
        'industry_pack, marketplace_trades, marketplace_country, marketplace_region, marketplace_city, marketplace_cities',
      )
      .eq('client_id', business)
      .maybeSingle()
      .throwOnError(),
    supa.rpc('my_marketplace_services').throwOnError(),
  ])
  // `wanted` keeps null apart from an empty list, since the form ticks the trades of the industry
  // for null. An empty country becomes `Canada`, but an empty region stays empty.
  return {
    wanted: known?.marketplace_trades ?? null,
    pack: known?.industry_pack || 'trade',
    does: chosen.data.map(({ service_id }) => service_id!),
    area: {
      country: known?.marketplace_country || 'Canada',
      region: known?.marketplace_region ?? '',
      city: known?.marketplace_city ?? '',
      cities: known?.marketplace_cities ?? [],
    },
  }
}

/**
 * `save` calls it with a negative number to take off what it has stored. If 3 changes were sent
 * and 1 came meanwhile, 4 − 3 leaves 1, and the form still counts as unsaved. A new change also
 * clears the last message; taking off doesn't.
 */
function changed(more = 1): void {
  changes += more
  if (more > 0) say('mkt-msg')
  $('mkt-save')!.textContent = changes ? 'Save trades & area *' : 'Save trades & area'
  $('mkt-dirty')!.textContent = changes ? 'Not saved yet — press Save trades & area' : ''
}

/** What the form says, as each procedure takes it. */
function entered() {
  const textOf = (id: string) => $<HTMLInputElement>(id)!.value
  const cities = textOf('mkt-cities').split(',')
  // The work is sorted so that ticking a box and unticking it again gives the same text as before
  // and counts as unchanged. Blank towns drop out: ` Red Deer, ,calgary` gives `Red Deer` and
  // `calgary`.
  return {
    profile: {
      p_trades: tickedTrades(),
      p_country: textOf('mkt-country'),
      p_region: textOf('mkt-region'),
      p_city: textOf('mkt-city'),
    },
    services: { p_service_ids: [...does].sort() },
    cities: { p_cities: cities.map((name) => name.trim()).filter(Boolean) },
  }
}

async function save(): Promise<void> {
  // The count and the content are taken together, before the first wait, so that what is typed
  // later belongs to neither.
  const saved = changes
  const now = entered()
  // Read anew at each save, since the lists have to be merged with what is stored now and not with
  // what the page loaded.
  const told = await readTold(wishes.business)
  // Functions, so that a list is merged and counted as tried only when its turn comes. The order
  // matters, because the text for a failed step says that the ones before it are saved.
  const steps = [
    [
      'profile',
      'Not saved: ',
      () => {
        const profile = changesTo<Partial<typeof now.profile>>(before.profile ?? {}, now.profile)
        // The merged list goes into `told` as well, because the closing message counts the trades
        // from there and should count those of colleagues too.
        if (profile.p_trades) profile.p_trades = told.wanted = lists.trades(profile.p_trades, told.wanted ?? [])
        return supa.rpc('set_marketplace_profile', profile)
      },
    ],
    [
      'services',
      'Trades and area saved, but the work list was not: ',
      () =>
        supa.rpc('set_marketplace_services', { p_service_ids: lists.services(now.services.p_service_ids, told.does) }),
    ],
    [
      'cities',
      'Saved, but the city list was not: ',
      () => {
        told.area.cities = lists.cities(now.cities.p_cities, told.area.cities)
        return supa.rpc('set_marketplace_cities', { p_cities: told.area.cities })
      },
    ],
  ] as const
  for (const [part, fault, step] of steps) {
    // What wasn't changed here may have been changed elsewhere.
    if (JSON.stringify(now[part]) === JSON.stringify(before[part])) continue
    // A failure comes back as `error` here and isn't thrown, so the part can still be marked as
    // unknown before the save ends.
    const { error } = await step()
    // The next save compares with what is stored by now. Of what failed nobody knows, so it is sent again.
    before = { ...before, [part]: error ? undefined : now[part] }
    // Leaves `changes` as it is. The form therefore isn't filled again, and `lists` keeps its
    // tries for the next press.
    if (error) return say('mkt-msg', fault + explain(error.message), 'err')
  }
  // Some may have come while this was on its way.
  changed(-saved)
  // The saving is done by now. If this fails, `data` is null and the message just gets shorter.
  const { data } = await supa.rpc('my_marketplace_readiness')
  // Names the towns if there are any, else the region that was typed, else the country as a whole.
  const area = told.area.cities.join(', ') || now.profile.p_region || 'the whole country'
  say('mkt-msg', `Saved.${whatFollows(data, told.wanted?.length ?? 0, area)}`, 'ok')
  // With no change left this fills the form from what is stored and so brings in the entries of
  // colleagues.
  await wishes.load()
}

/**
 * Names the first thing that is missing, in the order work, towns, trades, and speaks of matching
 * jobs once all three are there. Terms that weren't accepted don't stop matching; they add a
 * sentence at the end.
 */
function whatFollows(readiness: Readiness | null, trades: number, area: string): string {
  if (!readiness) return ` ${area}, ${counted(trades, 'trade')}.`
  if (!readiness.services) {
    return ' Nothing will match yet: no work types are ticked, and an empty list never means everything.'
  }
  if (!readiness.cities) return ' Nothing will match yet: add at least one town or city you cover.'
  if (!readiness.trades) return ' Nothing will match yet: choose at least one trade.'
  const seen = ` You'll see jobs in ${area} for ${counted(trades, 'trade')} — ${counted(readiness.matching_jobs, 'open job')} match right now.`
  return readiness.terms_accepted ? seen : `${seen} Accept the marketplace terms to show interest in them.`
}

/**
 * The browser has already switched the box when this runs, so a failure has to switch it back.
 */
async function switchMails(box: HTMLInputElement): Promise<void> {
  const isOn = box.checked
  const { error } = await supa.rpc('set_marketplace_email_jobs', { p_on: isOn })
  if (error) {
    box.checked = !isOn
    return say('mkt-msg', `Not saved: ${explain(error.message)}`, 'err')
  }
  // Kept in the loaded data too, since `fill` ticks the box from there.
  wishes.data!.mails = isOn
  // Makes the new state the box's default, so that it no longer differs from it.
  box.defaultChecked = isOn
  const on = "You'll be emailed when a matching job is posted."
  const off = "Job emails switched off. You'll still see jobs in Homeowner jobs and get in-app notices."
  say('mkt-msg', isOn ? on : off, 'ok')
}
