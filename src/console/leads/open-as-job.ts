/*
 * Turns a lead into a job through one dialog. The kind of work is suggested from the lead, the
 * fields are filled with what is known, and saving first settles which customer is meant and then
 * has the server create the job. A problem while saving is returned as text and shown in the
 * dialog, which stays open for another try. After success the lists of requests and of the team
 * are reloaded if the page has them.
 */
import { knowing, NOBODY_ASKED } from '../../business/customers/askers'
import { offerCrew } from '../../business/people/choices'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { type Field, openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { publish } from '../../core/namespace'
import { toast } from '../../core/toast'
import { activePack } from '../packs/active'
import { byId, firstRow, load, options, type Suggestion, suggest } from '../work-types/catalogue'

/** Somebody who wants work done, before there is a job. */
export interface Lead {
  /**
   * Sent to the server together with `id`, as an id alone doesn't tell which kind of lead it
   * belongs to.
   */
  source: 'quote' | 'marketplace'
  id: string
  name?: string | null
  address?: string | null
  /** What they wrote. */
  text?: string | null
  trade_key?: string | null
  service_id?: string | null
  /** Their name or e-mail. */
  customer?: string | null
}

interface Options {
  /** The business. */
  me?: string
  /** Offers a project whatever the industry. */
  allowProject?: boolean
}

interface OpenedJob {
  id: string
  project: boolean
  category?: string | null
}

declare module '../../core/namespace' {
  interface Namespace {
    openLeadAsJob?: typeof openLeadAsJob
  }
}

/** Makes a job of a lead: the office confirms what is known and may pick a date and somebody to go. */
export async function openLeadAsJob(lead: Lead, { me, allowProject }: Options = {}): Promise<OpenedJob | null> {
  // The business given by the caller comes first, then the one set for the window, then the
  // signed-in user. The last step needs a session.
  const business = me ?? window.__effTenant ?? (await supa.auth.getSession()).data.session!.user.id
  // The catalogue must be loaded before the dialog is built, because `options` and `byId` are used
  // below without waiting.
  const [suggestion] = await Promise.all([suggestionFor(lead), load()])
  const project = allowProject || activePack() === 'gc'
  let job: OpenedJob | undefined
  // Made once for the dialog and not for each click. When an answer gets lost and the office tries
  // again, the same id goes out, so the server can tell the repeat from a second job.
  const id = uuid()
  const entered = await openDialog({
    title: 'Open as job',
    okText: 'Create job',
    note: noteOf(lead, suggestion),
    fields: fieldsOf(lead, suggestion, business, project),
    async save({ name, address, date, start, end, worker, service, as_project }) {
      // Empty fields arrive as empty strings and are sent as null. The trade follows the chosen
      // service first, then the suggestion, then the lead: picking another service than the
      // suggested one therefore changes the trade as well.
      const p = {
        id,
        name: name.trim(),
        address: address.trim() || null,
        date: date || null,
        start: start || null,
        end: end || null,
        worker: worker || null,
        trade_key: byId(service)?.trade_key ?? suggestion?.trade_key ?? lead.trade_key ?? null,
        service_id: service || null,
        as_project: Boolean(as_project),
      }
      // Settles who the customer is before anything is created, and passes that on to the call. A
      // lead without a name asks with an empty one.
      const answer = await knowing({ business, name: lead.customer ?? '' }, (customer) =>
        supa.rpc('open_lead_as_job', { p_source: lead.source, p_id: lead.id, p: { ...p, customer } }),
      )
      // No answer means that the question about the customer was closed. The server wasn't called,
      // and the entries stay for another try.
      if (!answer) return NOBODY_ASKED
      const { data, error } = answer
      if (error) {
        // Somebody else may have opened it meanwhile.
        window.__reloadQuotes?.()
        return `Couldn't open the job: ${explain(error.message)}`
      }
      // Kept outside the dialog, since what the dialog returns is used only to tell whether it was
      // completed.
      job = firstRow(data)
    },
  })
  // Cancelled: nothing is announced or reloaded.
  if (!entered) return null
  // With the category 'Landscaping — Lawn mowing' this reads 'Job created · Landscaping — Lawn
  // mowing'; without one it ends after 'created'.
  if (job) toast(`${job.project ? 'Project' : 'Job'} created${job.category ? ` · ${job.category}` : ''}`)
  window.__reloadQuotes?.()
  window.__reloadTeam?.()
  return job ?? null
}

/** The kind of work that the lead names itself, or that its words sound like. */
async function suggestionFor({ name, text, trade_key = null, service_id }: Lead): Promise<Suggestion | null> {
  // A service named by the lead wins, and its words aren't looked at. Otherwise name and text are
  // joined, so either may be missing.
  return service_id ? { trade_key, service_id } : suggest([name, text].filter(Boolean).join(' '))
}

function noteOf({ customer, text }: Lead, suggestion: Suggestion | null): string {
  // Cuts the text to its first 160 characters, so that a long message doesn't fill the dialog.
  const said = [customer, text?.slice(0, 160)].filter(Boolean).join(' · ')
  return said + (suggestion?.label ? `  ·  suggested: ${suggestion.label}` : '')
}

function fieldsOf({ name, address }: Lead, suggestion: Suggestion | null, business: string, project: boolean): Field[] {
  const service = suggestion?.service_id
  const fields: Field[] = [
    { name: 'name', label: 'Job name', value: name, required: true },
    {
      name: 'service',
      label: 'Kind of work (trade › service)',
      type: 'select',
      value: service,
      options: options(service, service),
    },
    { name: 'address', label: 'Job address', value: address, placeholder: 'Where the work is' },
    { name: 'date', label: 'Date (leave empty to schedule later)', type: 'date' },
    { name: 'start', label: 'Start time (optional)', type: 'time' },
    { name: 'end', label: 'End time (optional)', type: 'time' },
    { name: 'worker', label: 'Assign to crew', type: 'select', offer: (select) => offerCrew(select, business) },
  ]
  // Without this field `as_project` is undefined when saving, which is sent as false.
  if (project) {
    const label = 'Open as a project (starts in the pipeline at Acquisition & Estimate, no date)'
    fields.push({ name: 'as_project', label, type: 'checkbox' })
  }
  return fields
}

publish({ openLeadAsJob })
