import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { today10 } from '../../core/format'
import { hasChanged } from '../../core/has-changed'
import { publish } from '../../core/namespace'
import { $ } from '../../core/page'
import { pageAll } from '../../core/reading'
import { chooseAction } from '../../core/sheet'
import { view } from '../../core/view'
import { chargedToday } from './charging'
import { billDue } from './due-run'
import { editTemplate, forgetTemplate, wireForm } from './form'
import { preview } from './preview'
import { runAndSend } from './run-now'
import { showTemplates } from './table'
import { periodFrom, rhythmOf, type Template } from './template'

declare module '../../core/namespace' {
  interface Namespace {
    initRecurring?: typeof initRecurring
    /** Answers how many invoices it wrote. */
    processDueRecurring?: typeof processDueRecurring
  }
}

/** The invoices of a business that repeat, the next one first. */
const templates = view<Template[]>({
  id: 'view-recurring',
  unread: 'Your recurring invoices could not be loaded.',
  read: async (owner) =>
    chargedToday(
      await pageAll((from, to) =>
        supa.from('recurring_invoices').select('*').eq('owner', owner).order('next_run').order('id').range(from, to),
      ),
    ),
  draw: showTemplates,
  blank: () => $('rec-list')?.replaceChildren(),
  wire: () => wireForm(templates),
  respond: {
    actions: (id, all) => offerActions(named(id, all)),
  },
})

function offerActions(template: Template): Promise<unknown> {
  const { id, subject, customer_name, active, next_run } = template
  return chooseAction(subject || customer_name || 'Recurring invoice', [
    { label: '👁️ Preview', run: () => preview(template) },
    { label: '✏️ Edit', run: async () => editTemplate(await stored(id)) },
    // The period stays the one that is shown: whoever has billed it meanwhile has done what is asked here.
    { label: '📤 Run & send', run: () => runAndSend(() => stored(id), next_run) },
    { label: active ? '⏳ Pause' : '🔄 Resume', run: async () => turn(await stored(id), !active) },
    { label: '🗑️ Delete', run: () => remove(template), danger: true, apart: true },
  ])
}

const initRecurring = ({ id }: { id: string }) => templates.open(id)

/** Whoever looks at the list sees the periods that are next now, also when another page has billed those before. */
async function processDueRecurring(business: { id: string }): Promise<number> {
  const made = await billDue(business)
  if (templates.business) await templates.load()
  return made
}

const named = (id: string, all: Template[]) => all.find((template) => template.id === id)!

/** As it is now: somebody else may have changed what it charges since the list was read. */
async function stored(id: string): Promise<Template> {
  const { data, error } = await supa.from('recurring_invoices').select('*').eq('id', id).maybeSingle()
  if (error) throw new Error(error.message)
  if (!data) throw new Error('this recurring invoice has been deleted meanwhile.')
  return data
}

/** What passed while it was paused is billed to nobody. What has come due since a colleague resumed it is. */
async function turn(template: Template, active: boolean): Promise<boolean> {
  if (template.active === active) return true
  const { id } = template
  const { run_day } = rhythmOf(template)
  const next = active && { next_run: periodFrom(today10(), template), run_day }
  return hasChanged(
    supa
      .from('recurring_invoices')
      .update({ active, ...next })
      .eq('id', id)
      .select('id'),
  )
}

async function remove({ id, subject, customer_name }: Template): Promise<boolean> {
  const note = [[subject, customer_name].filter(Boolean).join(' · '), 'Invoices already made from it stay.'].join('\n')
  if (!(await openDialog({ title: 'Delete this recurring invoice?', note, okText: 'Delete', danger: true })))
    return false
  await hasChanged(supa.from('recurring_invoices').delete().eq('id', id).select('id'))
  forgetTemplate(id)
  return true
}

publish({ initRecurring, processDueRecurring })
