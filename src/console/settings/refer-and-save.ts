/*
 * Fills the panel in which a business finds its referral link, copies it, lets its workers refer
 * too and sees whom it brought. One answer from `my_client_referrals` feeds the link, the tick and
 * the table; without its `ok` the whole pane is taken away. After that the tick is on its own:
 * `allowCrew` stores each change by itself, with no button to save.
 */
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { copyText } from '../../core/copy'
import { fmtDate } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { pause } from '../../core/pause'
import { toast } from '../../core/toast'
import { withoutPane } from './sections'

declare module '../../core/namespace' {
  interface Namespace {
    /** Shows a business the link by which it refers others. */
    mountReferAndSave?: typeof mountReferAndSave
  }
}

interface Referral {
  business: string
  created_at: string
  status: 'pending' | 'active' | 'credited'
}

const PILLS = { pending: 'draft', active: 'unpaid', credited: 'paid' }

/** The link by which a business refers others, and whom it brought. Who doesn't take part sees nothing of it. */
export async function mountReferAndSave(): Promise<void> {
  const panel = $('refsave')
  if (!panel || panel.dataset.mounted) return
  // Marked before the first await, so a second call that comes while the answer is under way
  // returns above and adds no second set of listeners.
  panel.dataset.mounted = '1'
  const { data } = await supa.rpc('my_client_referrals')
  const own = data as { ok: boolean; code?: string; allow_worker_referrals?: boolean; referrals?: Referral[] } | null
  // No data at all ends here as well, not only an answer that says no.
  if (!own?.ok) return withoutPane(panel.closest('.tabpane'))
  const field = $<HTMLInputElement>('refsave-link')!
  // A code is asked for only if the first answer brought none. If this brings none either, the
  // field stays as it was.
  const code = own.code || (await supa.rpc('my_referral_code')).data
  if (code) field.value = `${window.location.origin}/?ref=${encodeURIComponent(code)}`
  const copy = $('refsave-copy')!
  copy.addEventListener('click', async () => {
    field.select()
    if (await copyText(field.value)) await busy(copy, () => pause(1800), 'Copied ✓')
  })
  const crew = $<HTMLInputElement>('refsave-workers')!
  crew.checked = own.allow_worker_referrals === true
  crew.addEventListener('change', () => busy(crew, () => allowCrew(crew)))
  const none = html`<tr><td colspan="3">No referrals yet — share your link above.</td></tr>`
  draw($('refsave-list'), own.referrals?.length ? html`${own.referrals.map(row)}` : none)
}

/** The tick shows what is stored, also when it was changed again meanwhile. */
async function allowCrew(tick: HTMLInputElement): Promise<void> {
  const { checked } = tick
  const { error } = await supa.rpc('set_allow_worker_referrals', { p_allow: checked })
  // Ticked, then unticked while `true` was being stored: `checked` is true and the box false, so
  // another round stores false.
  if (!error) return tick.checked === checked ? undefined : allowCrew(tick)
  tick.checked = !checked
  toast("That couldn't be saved. Try again.")
}

function row({ business, created_at, status }: Referral): Markup {
  return html`<tr><td class="ac-title" data-no-tr><b>${business}</b></td><td data-label="Since">${fmtDate(created_at)}</td>
    <td data-label="Status"><span><span class="pill ${PILLS[status]}">${status}</span></span></td></tr>`
}

publish({ mountReferAndSave })
