/*
 * Lets a customer report an issue with an optional photo, or shows how far an earlier report is
 * when the link carries `s`. A new report starts with the company behind the link's token, then
 * the form is drawn and followPhoto begins to watch its file field. followPhoto keeps the latest
 * picture as a promise, and the submit waits for it before requestOf builds the request. The
 * server's answer is the token of the new request, from which thank makes the tracking link.
 * Failures are told in the form's message line and leave the form as it was.
 */
import { busy } from '../../core/busy'
import { draw, html, type Markup } from '../../core/html'
import { say } from '../../core/page'
import { asJpeg } from '../../core/picture'
import type { PlainClient } from '../../core/plain-client'
import { wireCameras } from '../../core/shims'
import { type Company, footer, hideBrokenImages, wear } from '../company'
import { content, link, openLink } from '../link'
import { formHead, thanks, timeFields } from '../wishes'
import { type Report, requestOf } from './request'
import { openStatus } from './status'

const TEXTS = {
  invalid: 'This link is invalid.',
  notFound: 'Sorry, this request form could not be found. Please check the link.',
}

/** Anybody with the business's link reports what needs a crew, and follows it by a link of their own. */
export async function openRequest(): Promise<void> {
  // Stands before the branch so that it also covers the status page, which does not call it
  // itself.
  hideBrokenImages(content)
  if (link.get('s')) return openStatus()
  const opened = await openLink<Company>(TEXTS, (client, tok) => client.rpc('quote_intake_public', { tok }))
  if (!opened) return
  const { client, token, found: company } = opened
  wear(company)
  draw(content, formView(company))
  const form = content.querySelector('form')!
  // Has to come after draw, since it looks up the file field and the preview inside the form.
  const photo = followPhoto(form)
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    // The photo is awaited within the work given to `busy`, so somebody who submits while a large
    // picture is still being made smaller sends that picture, not an empty one.
    const send = async () => sendRequest(client, token, form, await photo(), company)
    busy(form.querySelector('button'), send, 'Submitting…')
  })
}

/** Shows the chosen photo, small enough to send. Answers what goes along with the request. */
function followPhoto(form: HTMLFormElement): () => Promise<string> {
  wireCameras()
  const field = form.querySelector<HTMLInputElement>('#r-photo')!
  const preview = form.querySelector<HTMLImageElement>('.preview')!
  const line = form.querySelector('.msg')
  // Holds a promise, not a finished picture, so a submit can wait for work under way. An empty
  // string means no photo, which requestOf turns into null.
  let photo = Promise.resolve('')
  // A file that cannot be read does not cost the customer the photo chosen before it: the earlier
  // promise takes its place, and the preview goes on showing what will be sent.
  const keep = (before: Promise<string>) => {
    say(line, "That file can't be used as a photo. Please choose another one.", 'err')
    return before
  }
  field.addEventListener('change', async () => {
    const [file] = field.files!
    const before = photo
    // Clearing the field removes the photo. With A chosen first and an unreadable B after it,
    // `chosen` ends as A; had there been no A, it would end as the empty string.
    const chosen = file ? asJpeg(file, 1100, 0.7).catch(() => keep(before)) : Promise.resolve('')
    photo = chosen
    // Clears an older message at once. The failure of this file is reported only later, from the
    // promise, so its message is not wiped here.
    say(line)
    const picture = await chosen
    // Another file may have been chosen during the wait. If a slow A finishes after B was picked,
    // `photo` is already B's promise, and A must not overwrite the preview.
    if (photo !== chosen) return
    preview.hidden = !picture
    if (picture) preview.src = picture
  })
  // Reads the variable at the time of the call, so the submit gets the latest choice and not the
  // one from when the form was opened.
  return () => photo
}

async function sendRequest(
  client: PlainClient,
  tok: string,
  form: HTMLFormElement,
  photo: string,
  company: Company,
): Promise<void> {
  const line = form.querySelector('.msg')
  say(line)
  // The file inputs have no `name` and therefore stay out of the form data; the picture goes in
  // separately, already made smaller.
  const request = requestOf(Object.fromEntries(new FormData(form)) as unknown as Report, photo)
  // The notes are empty when the issue is blank, even if a time was wished for, so a date alone
  // cannot be sent.
  if (!request.name || !request.email || !request.notes) {
    return say(line, 'Please fill in your name, email, and what needs attention.', 'err')
  }
  const { data, error, status } = await client.rpc('submit_service_request', { tok, p: request })
  // Here `data` is more than a sign of success: it goes on to thank as the token of the tracking
  // link.
  if (data && !error) return thank(request.name, data, company)
  // Without a status nobody answered.
  if (!status) say(line, "Couldn't send. Please try again.", 'err')
  else say(line, error?.message || 'Sorry, something went wrong. Please try again.', 'err')
}

function formView(company: Company): Markup {
  return html`${formHead(company)}
    <section class="panel">
      <h1>New service request</h1>
      <p class="muted">Report an issue and we'll dispatch a crew. You'll get a link to track progress.</p>
      <form class="asking">
        <div class="field"><label for="r-name" class="req">Your name</label>
          <input id="r-name" name="name" autocomplete="name" maxlength="200" required></div>
        <div class="field"><label for="r-email" class="req">Email</label>
          <input id="r-email" name="email" type="email" autocomplete="email" maxlength="254" required></div>
        <div class="field"><label for="r-location">Site location</label>
          <input id="r-location" name="location" autocomplete="street-address" maxlength="300" placeholder="e.g. Main St. Medical Clinic — Unit 3"></div>
        <fieldset class="field">
          <legend class="label">Priority</legend>
          <div class="urgency">
            <label><input type="radio" name="priority" value="low"><span>Low</span></label>
            <label><input type="radio" name="priority" value="standard" checked><span>Standard</span></label>
            <label class="urgent"><input type="radio" name="priority" value="urgent"><span><span class="pic">🔴 </span>Urgent</span></label>
          </div>
        </fieldset>
        <div class="field"><label for="r-issue" class="req">What needs attention?</label>
          <textarea id="r-issue" name="issue" rows="4" maxlength="4500" required placeholder="e.g. Backflow preventer valve leak in the main utility room — water pooling on the floor."></textarea></div>
        ${timeFields('When works for you?')}
        <div class="field"><label for="r-photo">Photo of the issue <small>(optional)</small></label>
          <input id="r-photo" type="file" accept="image/*">
          <label class="mini camera"><i data-ic=camera></i>Take a photo<input type="file" class="sr" accept="image/*" capture="environment" data-camfor="r-photo"></label>
          <img class="preview" alt="The photo that goes along" hidden></div>
        <button class="btn big full"><i data-ic=send></i>Submit request</button>
        <p class="msg" role="status"></p>
      </form>
    </section>
    ${footer}`
}

function thank(name: string, token: string, company: Company): void {
  // The link is this same page without its present query, and with the new token under `s`, the
  // value openRequest looks at first.
  const { origin, pathname } = window.location
  draw(
    content,
    html`<section class="panel thanks">
        <span aria-hidden="true">✓</span>
        <h1>Request submitted!</h1>
        <p>${thanks(name, company)}</p>
        <a class="btn" href="${origin}${pathname}?s=${encodeURIComponent(token)}"><i data-ic=location></i>Track this request</a>
        <p class="muted">Bookmark this link to see when it's completed.</p>
      </section>
      ${footer}`,
  )
  window.scrollTo(0, 0)
}
