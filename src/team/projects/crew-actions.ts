/*
 * Registers what the controls of a project row do to its crew: set the lead, add or remove a
 * member, require a ticket or drop it. Each action writes to Supabase and resolves to a boolean.
 * Choosing the empty entry of an adding select resolves to false without a write, whereas a
 * failure that was reported by a toast still resolves to true.
 */
import { specialtyName } from '../../business/constants'
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { lacksColumn } from '../../core/missing-column'
import { toast } from '../../core/toast'
import { notifyAssign } from './assigned'
import { leadWarning } from './crew'
import { actions, type Projects } from './projects'

Object.assign(actions, { lead: setLead, join, leave, require: requireTicket, unrequire })

async function setLead(id: string, all: Projects, control: HTMLSelectElement): Promise<boolean> {
  const { name, address, lead_worker, required_specialties } = all.byId.get(id)!
  // The empty choice finds nobody, so `lead` is undefined and the column is set to null.
  const lead = all.people.get(control.value)
  const { data, error } = await supa
    .from('jobs')
    .update({ lead_worker: lead?.id ?? null })
    .eq('id', id)
    .select('id')
  if (error) toast(`Couldn't set crew lead: ${explain(error.message)}`)
  // The select already shows the new choice, so it goes back to the stored lead when no row was
  // changed.
  if (error || !(await hasChanged({ data }))) {
    control.value = lead_worker ?? ''
    return true
  }
  // The crew's time names who leads.
  void window.__reloadTeam?.()
  // Taking the lead away is done at this point: there is nobody to mail or to check for tickets.
  if (!lead) return true
  notifyAssign(lead, all.business, name, address)
  const warning = leadWarning(lead, required_specialties ?? [], all.tickets, specialtyName)
  if (warning) toast(warning)
  return true
}

async function join(job_id: string, all: Projects, control: HTMLSelectElement): Promise<boolean> {
  const worker = control.value
  // The value is read before the select is reset, which puts it back on its prompt while the
  // insert is still running.
  control.value = ''
  if (!worker) return false
  const { error } = await supa.from('job_crew').insert({ employer: all.business, job_id, worker })
  // Somebody else was faster, which comes to the same.
  const isThere = error && /duplicate|unique/i.test(error.message)
  if (error && !isThere) toast(`Couldn't add to crew: ${explain(error.message)}`)
  const { name, address } = all.byId.get(job_id)!
  // Somebody who was already on the crew gets no second mail.
  if (!error) notifyAssign(all.people.get(worker), all.business, name, address)
  return true
}

function leave(_id: string, _all: Projects, { dataset }: HTMLElement): Promise<boolean> {
  // `which` is the id of the `job_crew` row, not of the worker.
  return hasChanged(supa.from('job_crew').delete().eq('id', dataset.which!).select('id'))
}

async function requireTicket(id: string, _all: Projects, control: HTMLSelectElement): Promise<boolean> {
  const ticket = control.value
  control.value = ''
  if (!ticket) return false
  // The set keeps a ticket from being stored twice when it is required already.
  const error = await changeTickets(id, (required) => [...new Set([...required, ticket])])
  if (lacksColumn(error)) toast('This needs the latest database update first (Trade Compliance migration).')
  else if (error) toast(`Couldn't set required ticket: ${explain(error.message)}`)
  return true
}

async function unrequire(id: string, _all: Projects, { dataset }: HTMLElement): Promise<boolean> {
  const error = await changeTickets(id, (required) => required.filter((ticket) => ticket !== dataset.which))
  if (error) toast(`Couldn't remove the ticket requirement: ${explain(error.message)}`)
  return true
}

/** It starts from the tickets that are stored now: somebody else may have asked for another one meanwhile. */
async function changeTickets(id: string, change: (required: string[]) => string[]) {
  // `maybeSingle` gives null without an error when no row is found, and the change then starts
  // from an empty list.
  const stored = await supa.from('jobs').select('required_specialties').eq('id', id).maybeSingle()
  if (stored.error) return stored.error
  const tickets = change(stored.data?.required_specialties ?? [])
  // Taking away the last ticket stores null rather than an empty list.
  const required_specialties = tickets.length ? tickets : null
  const { data, error } = await supa.from('jobs').update({ required_specialties }).eq('id', id).select('id')
  if (!error) await hasChanged({ data })
  return error
}
