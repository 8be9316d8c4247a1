/*
 * Opens a dialog with the record of one finished task, from which the office can accept it, reopen
 * it or open its printable record. The task is read by its id at that moment, not taken from the
 * caller's list. Accepting and reopening go through one shared write that applies only while the
 * task is still done. The caller's callback then runs whether or not the write succeeded, so its
 * list can catch up.
 */
import { actingPerson } from '../../business/audit'
import { asRequested } from '../../business/preferred-time'
import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { hydratePhotos } from '../../core/device/photos'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { figure, fmtDate } from '../../core/format'
import { html } from '../../core/html'
import { pictured } from '../../core/label'
import { showModal } from '../../core/modal'
import { say } from '../../core/page'
import { toast } from '../../core/toast'
import { run } from '../../shell/areas'
import { _imgRef } from '../field'
import { REOPENED, stepsOf } from './task'
import { isStored } from './triage'

/** Shows the office what somebody did, to accept it or to have it done again. `changed` runs after either. */
export async function openTaskReview(id: string, changed: () => unknown): Promise<void> {
  const { data: task } = await supa.from('worker_tasks').select('*').eq('id', id).maybeSingle()
  // A failed read and a task that no longer exists both leave no data and end here, before any
  // dialog is shown.
  if (!task) return toast("Couldn't load this task's details.")
  const { actual_hours, budget_hours, completed_signed, reviewed_at, completion_notes, category, client_notes } = task
  // Compared with null, so 0 logged hours still show. The budget is added only if it isn't 0: 3
  // hours of 4 read "3h / 4h budget".
  const facts = [
    `Completed ${fmtDate(task.completed_at ?? task.done_at)}`,
    actual_hours != null && `${figure(actual_hours)}h${budget_hours ? ` / ${figure(budget_hours)}h budget` : ''}`,
    completed_signed && 'signed up-to-code',
  ]
  // Pairs without a photo are dropped, and with none left the whole picture block is omitted.
  const photos = [
    ['Before', task.photo_before],
    ['After / proof', task.photo_after],
  ].filter(([, photo]) => photo)
  const dialog = showModal(html`<section class="dlg record review">
    <h2>${pictured('🔍 Task review')}</h2>
    <p><b data-no-tr>${task.title || 'Task'}</b> ${reviewed_at ? html`<span class="pill paid"><span class="pic">✓ </span>Reviewed · ${fmtDate(reviewed_at)}</span>` : html`<span class="pill unpaid">awaiting review</span>`}</p>
    <p class="muted">${facts.filter(Boolean).join(' · ')}</p>
    ${category && html`<p><i data-ic=tool></i> ${category}</p>`}
    ${[task.description, client_notes].map((text) => text && html`<p class="lines">${asRequested(text)}</p>`)}
    ${stepsOf(task).length > 0 && html`<div><h3>Steps</h3>${stepsOf(task).map(({ t, d }) => html`<div>${d ? '✅' : '⬜'} ${t}</div>`)}</div>`}
    ${completion_notes && html`<div class="paper"><h3>What the worker did</h3><p data-no-tr>${completion_notes}</p></div>`}
    ${photos.length > 0 && html`<div class="pair">${photos.map(([label, photo]) => html`<figure><figcaption>${label}</figcaption><img ${_imgRef(photo)} alt="${label}"></figure>`)}</div>`}
    <footer><p class="msg" role="status"></p>
      <button type="button" class="btn quiet" data-cancel>Close</button>
      <button type="button" class="btn quiet" data-print>Open record</button>
      <button type="button" class="btn quiet" data-reopen>Reopen task</button>
      ${!reviewed_at && html`<button type="button" class="btn" data-accept><span class="pic">✓ </span>Mark reviewed</button>`}</footer>
  </section>`)
  // Has to follow `showModal`, as it works on the images inside the dialog. It isn't awaited, so
  // the buttons get their handlers without waiting for pictures.
  void hydratePhotos(dialog)

  const on = (control: string, act: () => unknown, meanwhile?: string) => {
    const button = dialog.querySelector<HTMLElement>(`[data-${control}]`)
    // The accept button is missing on a task already reviewed, hence the optional call.
    button?.addEventListener('click', () => busy(button, act, meanwhile))
  }
  const store = async (columns: object) => {
    // The condition on the status keeps an acceptance from landing on a task that was reopened in
    // the meantime: no row matches then, and the returned list is empty.
    const write = supa.from('worker_tasks').update(columns).eq('id', id).eq('status', 'done').select('id')
    const { data, error } = await write
    // Reopened once more after a lost answer, it is as it should be.
    const isDone = !error && (data.length > 0 || (await isStored(id, columns)))
    // An empty answer alone is no fault yet. The message about somebody else appears only if the
    // stored task doesn't hold the wanted values either.
    const fault = error ? explain(error.message) : !isDone && 'Somebody else has reopened this task meanwhile.'
    // On a fault the dialog stays open with the message, so the choice can be made again.
    if (fault) say(dialog.querySelector('.msg'), fault, 'err')
    else dialog.close()
    // Runs after a fault too, since the task may have changed in other hands.
    await changed()
  }
  on('print', () => run('_printTaskDoc', task))
  on('accept', () => store({ reviewed_at: new Date().toISOString(), reviewed_by: actingPerson() }), 'Saving…')
  // Reopening clears the worker's proof and sign-off, so it is asked about first; declining writes
  // nothing and leaves the review open.
  on('reopen', async () => {
    const sure = await openDialog({
      title: 'Reopen this task?',
      note:
        `${task.title}\n\n` +
        'It goes back to the worker as a to-do, and its completion photo/notes + sign-off are cleared so the redo starts clean.',
      okText: 'Continue',
    })
    if (sure) await store(REOPENED)
  })
}
