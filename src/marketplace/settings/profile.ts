/*
 * Lets a business correct the towns it works in and the number and photo of each paper it holds.
 * Every change waits in `areas`, `numbers` or `photos`, and `show` puts these over what was
 * stored, so that drawing again loses nothing. `save` first stores the towns, merged with what is
 * stored by then, and after them each paper that was touched. It then drops what it has sent and
 * loads the panel again. A step that fails ends the save and leaves all the changes waiting for
 * the next one.
 */
import { managedFields, managesBusiness } from '../../business/managing'
import { settingsOf } from '../../business/settings'
import { isInCanada } from '../../business/tax-name'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { alsoHalfDone } from '../../core/half-done'
import { draw, html, type Markup } from '../../core/html'
import { $, say } from '../../core/page'
import { asJpeg, UNREADABLE } from '../../core/picture'
import { tags } from '../../core/tags'
import { view } from '../../core/view'
import { type ChangedList, changedList } from './changed-list'

const PAPERS = { licence: 'Licence number', insurance: 'Insurance', wcb: 'WCB number' }
type Kind = keyof typeof PAPERS
const KINDS = Object.keys(PAPERS) as Kind[]

interface Profile {
  service_areas: string[] | null
  credentials: { kind: Kind; number: string | null; has_photo: boolean; verified_status: string | null }[]
}

/** What somebody has changed and not saved. */
let areas: string[] | undefined
/** Puts their towns onto those that are stored by now. */
let ontoStored: ChangedList
const numbers = new Map<Kind, string>()
const photos = new Map<Kind, string>()

/** Where a business works, and the papers that it holds. */
const profile = view<Profile>({
  id: 'biz-profile-panel',
  unread: 'Your towns and papers could not be loaded, so they can’t be changed now.',
  read,
  draw: show,
  blank() {
    for (const place of ['biz-areas', 'biz-papers']) $(place)!.replaceChildren()
  },
  respond: {
    area: (_id, stored, field) => add((field as HTMLInputElement).value, stored),
    dropArea(_id, stored, { dataset }) {
      // Compares the whole name as it is listed, not its `keyOf`, because the value comes from the
      // entry itself.
      const others = areasOf(stored).filter((name) => name !== dataset.value)
      changeAreas(others, stored)
    },
    photo: (_id, stored, field) => take(field as HTMLInputElement, stored),
    saveProfile: save,
  },
  wire(element) {
    element.addEventListener('keydown', (event) => {
      // Data is needed because `add` compares with the stored towns; until it is loaded, Enter is
      // left to the browser.
      if (event.key !== 'Enter' || (event.target as Element).id !== 'biz-area-add' || !profile.data) return
      event.preventDefault()
      add((event.target as HTMLInputElement).value, profile.data)
      // `add` may have drawn the field anew, so it is looked up again. That way several towns can
      // be typed one after another.
      $('biz-area-add')!.focus()
    })
    // Typing is kept without drawing, which would disturb the field in use. The ids tell the
    // papers apart: `biz-wcb` gives `wcb`, while `biz-area-add` matches no kind and is passed
    // over.
    element.addEventListener('input', ({ target }) => {
      const { id, value } = target as HTMLInputElement
      const kind = KINDS.find((one) => id === `biz-${one}`)
      if (!kind) return
      numbers.set(kind, value)
      say('biz-msg')
    })
  },
})
// An empty list is truthy, so taking away the last town counts as a change too.
alsoHalfDone(() => Boolean(areas) || numbers.size + photos.size > 0)

async function read(): Promise<Profile> {
  const { data } = await supa.rpc('my_business_profile').throwOnError()
  return data
}

/**
 * With `??` a list that was emptied here stays empty; `||` would do the same, but null and
 * undefined are what lets the stored towns through.
 */
const areasOf = ({ service_areas }: Profile) => areas ?? service_areas ?? []
const heldOf = ({ credentials }: Profile, kind: Kind) => credentials.find((one) => one.kind === kind)

function show(stored: Profile): void {
  const listed = areasOf(stored)
  const entries = listed.map((name) => ({ label: name, value: name }))
  draw(
    $('biz-areas'),
    managedFields(html`<div class="field"><label for="biz-area-add">Towns and cities you work in</label>
      ${entries.length ? tags(entries, 'Remove', 'dropArea') : html`<p class="note">None added yet.</p>`}
      <input id="biz-area-add" data-do="area" placeholder="Okotoks" autocomplete="off" enterkeyhint="done"></div>`),
  )
  // Only Canada has a workers' compensation board.
  const kinds = KINDS.filter(
    (kind) => kind !== 'wcb' || heldOf(stored, kind) || isInCanada(settingsOf(window.__effTenant ?? '')),
  )
  draw($('biz-papers'), managedFields(html`${kinds.map((kind) => paper(stored, kind))}`))
  $('biz-save')!.hidden = !managesBusiness()
}

/**
 * What was typed wins over the stored number even when it is an empty text, so a field that was
 * cleared stays cleared when the panel is drawn again. A photo that was picked counts like a
 * stored one.
 */
function paper(stored: Profile, kind: Kind): Markup {
  const held = heldOf(stored, kind)
  const isPhotographed = photos.has(kind) || held?.has_photo
  return html`<div class="field"><label for="biz-${kind}">${PAPERS[kind]}</label>
    <input id="biz-${kind}" value="${numbers.get(kind) ?? held?.number}" maxlength="80" autocomplete="off">
    <div class="acts">${isPhotographed ? html`<span class="pill paid">Photo on file</span>` : html`<small class="muted">No photo</small>`}
      <small class="muted">${held?.verified_status || 'not checked'}</small>
      <label class="mini"><i data-ic=camera></i>Add or replace photo<span class="sr"> (${PAPERS[kind]})</span>
        <input type="file" class="sr" accept="image/*" capture="environment" data-do="photo" data-kind="${kind}"></label></div></div>`
}

function changed(stored: Profile): void {
  show(stored)
  say('biz-msg', 'Not saved yet — press Save.', 'warn')
}

/** Two names that differ in capitals, blanks and signs alone are one place. */
const keyOf = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '')

/**
 * Cuts the name to 80 characters before it compares. After `Black Diamond`, `black-diamond` is
 * dropped because both have the key `blackdiamond`, and `…` is dropped because its key is empty.
 */
function add(text: string, stored: Profile): void {
  const name = text.trim().slice(0, 80)
  const listed = areasOf(stored)
  if (!keyOf(name) || listed.some((other) => keyOf(other) === keyOf(name))) return
  changeAreas([...listed, name], stored)
}

function changeAreas(names: string[], stored: Profile): void {
  // Just the first unsaved change sets the starting point. Doing it again on a later one would
  // forget what the list said at the beginning and which tries were made since.
  if (!areas) ontoStored = changedList(stored.service_areas ?? [])
  areas = names
  changed(stored)
}

/**
 * A picture that can't be read leaves an earlier choice in place. Nothing is sent here; the photo
 * waits for `save`.
 */
async function take({ files, dataset }: HTMLInputElement, stored: Profile): Promise<void> {
  if (!files?.[0]) return
  const picture = await asJpeg(files[0], 1400, 0.75).catch(() => null)
  if (!picture) return say('biz-msg', UNREADABLE, 'err')
  photos.set(dataset.kind as Kind, picture)
  changed(stored)
}

/** Stores what was changed here. The rest may have been changed elsewhere since this page was read. */
async function save(): Promise<void> {
  // Changes can go on during the calls below. The maps are altered in place and so need copies,
  // whereas `areas` is replaced on each change, so its reference is enough to tell later whether
  // it is still the same.
  const [towns, typed, taken] = [areas, new Map(numbers), new Map(photos)]
  const p_areas = towns && ontoStored(towns, (await read()).service_areas ?? [])
  say('biz-msg', 'Saving…')
  // An emptied list is truthy and does get sent. Without a change to the towns the call is left
  // out.
  const { error } = p_areas ? await supa.rpc('set_business_areas', { p_areas }) : { error: null }
  if (error) return say('biz-msg', `Not saved: ${explain(error.message)}`, 'err')
  // Papers that nobody touched here are not sent, so a colleague's newer number for them stays. Of
  // a touched one, the part that wasn't changed goes as null.
  for (const kind of KINDS.filter((one) => typed.has(one) || taken.has(one))) {
    const paper = { p_kind: kind, p_number: typed.get(kind) ?? null, p_photo: taken.get(kind) ?? null, p_note: null }
    const { error } = await supa.rpc('save_business_credential', paper)
    if (error) return say('biz-msg', `Areas saved, but ${kind} was not: ${explain(error.message)}`, 'err')
  }
  // More may have come while this was on its way.
  if (areas === towns) areas = undefined
  forget(numbers, typed)
  forget(photos, taken)
  // Has to follow the forgetting, since `show` would otherwise go on putting the sent changes over
  // what was loaded.
  await profile.load()
  say('biz-msg', 'Saved ✓', 'ok')
}

/**
 * Deletes an entry only if it still has the value that was sent. If `FM-9` was sent and the field
 * says `FM-90` by now, the entry stays for the next save.
 */
function forget(changes: Map<Kind, string>, saved: Map<Kind, string>): void {
  for (const [kind, value] of saved) if (changes.get(kind) === value) changes.delete(kind)
}
