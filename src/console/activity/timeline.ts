/*
 * Opens a dialog at once with a loading line, then replaces that line with the record's audit
 * entries. `history` turns a failed or empty reading into markup as well, so `activityTimeline`
 * draws whatever it gets, and `entry` words a single row.
 */
import { supa } from '../../core/client'
import { fmtDate, fmtTime } from '../../core/format'
import { draw, html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { actionLabel, actionTone, detailText, roleLabel } from './entry'

/**
 * Mirrors the columns named in the `select` of `history`; a change to one needs the other.
 */
interface Entry {
  action: string | null
  detail: unknown
  actor_name: string | null
  actor_role: string | null
  created_at: string | null
}

/** Shows who did what to a record, and when. */
export async function activityTimeline(module: string, recordId: string, label?: string | null): Promise<void> {
  if (!supa || !recordId) return
  const dialog = showModal(html`<section class="sheet activity">
      <header><h2><i data-ic=clock></i> Activity history</h2><button type="button" class="btn bare icon-only" data-cancel aria-label="Close"><i data-ic=close></i></button>
        <p class="muted">${label && `${label} · `}${module || 'record'} — who did what, and when.</p></header>
      <div class="body" aria-live="polite"><p class="muted">Loading…</p></div>
    </section>`)
  draw(dialog.querySelector('.body'), await history(recordId))
}

async function history(recordId: string): Promise<Markup> {
  // Rows are matched by record id alone, while the module just appears in the heading. With the
  // newest first, the limit drops the oldest beyond 200.
  const { data, error } = await supa
    .from('admin_audit')
    .select('action, detail, actor_name, actor_role, created_at')
    .eq('target_id', String(recordId))
    .order('created_at', { ascending: false })
    .limit(200)
  if (error) return html`<p class="msg err">The history could not be loaded. Close it and try again.</p>`
  if (data.length) return html`<ol>${data.map(entry)}</ol>`
  return html`<p class="muted">No recorded activity yet for this record. New actions (create, edit, print, email, payment) will appear here.</p>`
}

function entry({ action, detail, actor_name, actor_role, created_at }: Entry): Markup {
  const role = roleLabel(actor_role)
  const more = detailText(detail)
  // A detail without text gives an empty `more`, which leaves out the dash too.
  return html`<li class="${actionTone(action)}"><p><b>${actionLabel(action)}</b>${more && ` — ${more}`}</p>
    <small><i data-ic=user></i> ${actor_name || '—'}${role && html` <span class="badge">${role}</span>`}</small>
    <small>${created_at && `${fmtDate(created_at)} · ${fmtTime(created_at)}`}</small></li>`
}
