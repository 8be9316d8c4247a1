/*
 * Offers the jobs and teammates that a person can write to, and turns the one they pick into the
 * id of a channel. `loadPeople` fills the shared `choices`, which the screen's body draws in
 * whatever state it is in. A tapped button hands its `data-id` to `respond`, and the drawer opens
 * the channel id that comes back. Nothing here redraws, so the drawer has to do that once
 * `loadPeople` has settled.
 */
import { supa } from '../../core/client'
import { explain } from '../../core/failure'
import { html, type Markup } from '../../core/html'
import { toast } from '../../core/toast'
import type { Screen } from './drawer'
import { unread } from './unread'

interface Choice {
  id: string
  name: string | null
  note?: string | null
}
/**
 * Here 'unread' means that the lists could not be fetched, not that messages wait to be seen.
 */
let choices: { jobs: Choice[]; people: Choice[] } | 'loading' | 'unread' = 'loading'

/** Whom to write to: a job's crew or a teammate. */
export const people: Screen = {
  title: 'Start a conversation',
  isSearched: false,
  body() {
    if (choices === 'loading') return html`<p class="empty">Loading…</p>`
    if (choices === 'unread') return unread('Your jobs and teammates', 'new')
    const { jobs, people } = choices
    return html`<h3><i data-ic=briefcase></i> Open a job channel</h3>${listOf('job', jobs, 'No active jobs.')}
      <h3><i data-ic=chat></i> Message a teammate</h3>${listOf('person', people, 'No one available to message.')}`
  },
  foot: () => html``,
  respond: {
    job: (job) => channelWith({ job }),
    person: (person) => channelWith({ person }),
  },
}

export async function loadPeople(): Promise<void> {
  // Set before the first await, so a screen drawn right after the call shows “Loading…” and not
  // the lists from last time.
  choices = 'loading'
  const [jobs, teammates] = await Promise.all([supa.rpc('chat_jobs'), supa.rpc('chat_dm_candidates')])
  // One failed list is enough to show neither. An empty array passes, and `listOf` then shows its
  // note.
  if (!jobs.data || !teammates.data) {
    choices = 'unread'
    return
  }
  choices = {
    jobs: jobs.data.map(({ id, name }) => ({ id, name: name || 'Job', note: 'Open the crew channel' })),
    people: teammates.data.map(({ id, name, role }) => ({ id, name, note: role })),
  }
}

/** The channel with a person or of a job's crew. It is made when there is none yet. */
export async function channelWith(other: { person: string } | { job: string }): Promise<string | null> {
  const { data, error } =
    'job' in other
      ? await supa.rpc('chat_ensure_job_channel', { p_job: other.job })
      : await supa.rpc('chat_start_dm', { p_other: other.person })
  if (error) toast(`This conversation could not be opened: ${explain(error.message)}`)
  // After an error this is null, which the drawer doesn't open, so the person stays where they
  // were.
  return data
}

function listOf(kind: string, choices: Choice[], none: string): Markup {
  if (!choices.length) return html`<p class="note">${none}</p>`
  const sign = html`<i data-ic=${kind === 'job' ? 'briefcase' : 'user'}></i>`
  return html`<ul>${choices.map(
    ({ id, name, note }) => html`<li><button type="button" data-do="${kind}" data-id="${id}">
      <span class="sign" aria-hidden="true">${sign}</span><span><b data-no-tr>${name}</b>${note && html`<small>${note}</small>`}</span></button></li>`,
  )}</ul>`
}
