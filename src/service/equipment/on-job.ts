import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { publish } from '../../core/namespace'
import { nameAmong, type Person, readPeople } from '../people'
import { type Item, moved, readItems } from './item'

interface Site {
  id: string
  name?: string | null
}

declare module '../../core/namespace' {
  interface Namespace {
    equipForJob?: typeof equipForJob
  }
}

/** The tools that are out on a job, and those that could go there. */
async function equipForJob(job: Site | null | undefined, business?: string | null): Promise<void> {
  const owner = business || (await supa.auth.getSession()).data.session?.user.id
  if (!job || !owner) return
  const dialog = showModal(html`<section class="dlg">
    <h2><span class="pic">🧰 </span>Equipment on this job</h2>
    <p class="note">${job.name || 'Job'}</p>
    <div class="body"><p class="note">Loading…</p></div>
    <footer><button type="button" class="btn quiet" data-cancel>Close</button></footer></section>`)
  const body = dialog.querySelector<HTMLElement>('.body')!
  let items: Item[] = []
  const load = async () => {
    try {
      const [all, people] = await Promise.all([readItems(owner), readPeople(owner)])
      items = all
      draw(body, html`${onJob(items, people, job)}${toSend(items)}`)
    } catch {
      draw(
        body,
        html`<p class="msg err">The equipment could not be loaded. Check your connection, then open this again.</p>`,
      )
    }
  }
  body.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button')
    const id = button?.dataset.return ?? body.querySelector('select')?.value
    const item = items.find((one) => one.id === id)
    if (!button || !item) return
    void busy(button, async () => {
      if (button.dataset.return) await moved(item, { action: 'checkin', status: 'available' }, "Couldn't return")
      else {
        const note = `Assigned to ${job.name || 'job'}`
        await moved(item, { action: 'checkout', status: 'in_use', job: job.id, note }, "Couldn't assign")
      }
      await load()
    })
  })
  await load()
}

function onJob(items: Item[], people: Person[], { id: job }: Site): Markup {
  const here = items.filter(({ assigned_job }) => assigned_job === job)
  if (!here.length) return html`<p>No equipment is out on this job yet.</p>`
  return html`<ul class="rows">${here.map(
    ({ id, name, identifier, assigned_to }) => html`<li>
      <span><b>${name}</b>${identifier && html` <small>${identifier}</small>`}<br>
        <i data-ic=user></i> ${assigned_to ? (nameAmong(people, assigned_to, 'Crew') ?? 'Crew') : 'no one (on the job)'}</span>
      <button type="button" class="mini" data-return="${id}"><i data-ic=download></i>Return</button></li>`,
  )}</ul>`
}

function toSend(items: Item[]): Markup {
  const free = items.filter(({ status }) => status === 'available')
  return html`<h3>Send a tool to this job</h3>${
    free.length
      ? html`<div class="acts"><select aria-label="Tool">${free.map(
          ({ id, name, identifier }) =>
            html`<option value="${id}">${[name, identifier].filter(Boolean).join(' · ')}</option>`,
        )}</select><button type="button" class="btn">Assign</button></div>`
      : html`<p class="note">Nothing free in the pool right now.</p>`
  }`
}

publish({ equipForJob })
