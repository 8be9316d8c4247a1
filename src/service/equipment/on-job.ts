/*
 * Opens a dialog for one job that lists the items assigned to it and offers the available ones for
 * sending there. Items and people are read side by side, and the same data serves the drawing and
 * the Return and Assign presses. Both presses go through moved, after which the list is read
 * again. equipForJob is published on the namespace, which is how other code reaches it.
 */
import { nameAmong, type Person, readPeople } from '../../business/people/people'
import { supa } from '../../core/client'
import { draw, html, type Markup } from '../../core/html'
import { showModal } from '../../core/modal'
import { publish } from '../../core/namespace'
import { view } from '../../core/view'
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
  // The session is asked for only when no business is given; the signed-in user's own id then
  // serves as the owner. Without an owner or a job no dialog opens.
  const owner = business || (await supa.auth.getSession()).data.session?.user.id
  if (!job || !owner) return
  const dialog = showModal(html`<section class="dlg">
    <h2><span class="pic">🧰 </span>Equipment on this job</h2>
    <p class="note" data-no-tr>${job.name || 'Job'}</p>
    <div id="job-tools"><span class="sk"></span></div>
    <footer><button type="button" class="btn quiet" data-cancel>Close</button></footer></section>`)
  const tools = view<{ items: Item[]; people: Person[] }>({
    // That of another job may have been open before.
    id: () => dialog.querySelector('#job-tools'),
    ofRecord: true,
    unread: 'The equipment could not be loaded.',
    async read() {
      const [items, people] = await Promise.all([readItems(owner), readPeople(owner)])
      return { items, people }
    },
    draw: ({ items, people }, element) => draw(element, html`${onJob(items, people, job)}${toSend(items)}`),
    blank: (element) => element.replaceChildren(),
    respond: {
      return: (id, { items }) =>
        moved(items.find((item) => item.id === id)!, { action: 'checkin', status: 'available' }, "Couldn't return"),
      assign(_id, { items }, button) {
        // The select is looked up in the button's parent, so the two must stay inside the same
        // block that toSend draws.
        const chosen = button.parentElement!.querySelector('select')!.value
        const note = `Assigned to ${job.name || 'job'}`
        // No worker is named here, so the item goes to the job alone. The const assertion keeps
        // 'checkout' a literal, which the action of a Move requires; otherwise it would widen to
        // string.
        const to = { action: 'checkout', status: 'in_use', job: job.id, note } as const
        return moved(items.find(({ id }) => id === chosen)!, to, "Couldn't assign")
      },
    },
  })
  await tools.open(owner)
}

function onJob(items: Item[], people: Person[], { id: job }: Site): Markup {
  // Only assigned_job decides, not the status, so an item in maintenance that still names this job
  // is listed as well.
  const here = items.filter(({ assigned_job }) => assigned_job === job)
  if (!here.length) return html`<p>No equipment is out on this job yet.</p>`
  return html`<ul class="rows">${here.map(
    ({ id, name, identifier, assigned_to }) => html`<li data-id="${id}">
      <div><b data-no-tr>${name}</b>${identifier && html`<small>${identifier}</small><br>`}
        <i data-ic=user></i> ${assigned_to ? (nameAmong(people, assigned_to, 'Crew') ?? 'Crew') : 'no one (on the job)'}</div>
      <button type="button" class="mini" data-do="return"><i data-ic=download></i>Return</button></li>`,
  )}</ul>`
}

/**
 * Each option carries the item's id, which the assign handler looks up in the same items. With
 * nothing free, neither select nor button is drawn, so Assign can't be pressed without a choice.
 */
function toSend(items: Item[]): Markup {
  const free = items.filter(({ status }) => status === 'available')
  return html`<h3>Send a tool to this job</h3>${
    free.length
      ? html`<div class="acts"><select aria-label="Tool">${free.map(
          ({ id, name, identifier }) =>
            html`<option value="${id}">${[name, identifier].filter(Boolean).join(' · ')}</option>`,
        )}</select><button type="button" class="btn" data-do="assign">Assign</button></div>`
      : html`<p class="note">Nothing free in the pool right now.</p>`
  }`
}

publish({ equipForJob })
