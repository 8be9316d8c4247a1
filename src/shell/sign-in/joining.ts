import { busy } from '../../core/busy'
import { supa } from '../../core/client'
import { explain, whyUnsaved } from '../../core/failure'
import { draw, html, type Markup } from '../../core/html'
import { tab } from '../../core/memory'
import { $, say, untilGone } from '../../core/page'
import { personOnDevice } from '../../core/person'
import { leaveNotice } from '../notice'
import { showForm } from './form'
import { invitation } from './invitation'

/** What an invitation means to whoever is signed in, as the backend says it. */
interface Invited {
  state: 'open' | 'taken' | 'joined' | 'declined' | 'gone' | 'other'
  /** What the login is now, seen from the business that invites. */
  way?: 'new' | 'left' | 'back' | 'moves' | 'beside' | 'employed' | 'owner' | 'locked'
  kind?: 'crew' | 'office' | 'firm' | null
  business?: string
  /** Where the login belongs until now. */
  now?: string
  /** Whom the invitation is for, when that is somebody else. */
  email?: string
}

/** Where people go on to; nowhere, while the form waits for somebody else. */
export type Next = 'home' | 'agency' | null

const AGREED = 'wf_agreed'

/** Whoever continues elsewhere from an invitation's form, as with Google, has said yes to joining with a new account. */
export function agreeOnTheWay(): void {
  if (invitation) tab.keep(AGREED, invitation)
}

/**
 * Whoever came by an invitation's link and is signed in reads what it changes, and joins or doesn't. `isHeld`: the session was there
 * before, so that somebody else may have opened the link.
 */
export async function settleInvitation({ isHeld = false } = {}): Promise<Next> {
  if (!invitation) return 'home'
  const { data, error } = await supa.rpc('open_invitation', { p_id: invitation })
  if (error) {
    await leaveIfLoggedOut()
    const again = await ask({
      title: 'Your invitation',
      text: html`<p>It could not be read: ${explain(error.message)}</p>`,
      yes: 'Try again',
      no: 'Go on without it',
    })
    return again ? settleInvitation({ isHeld }) : 'home'
  }
  const invited = data as unknown as Invited
  const agreed = tab.recall(AGREED) === invitation && invited.way === 'new'
  tab.forget(AGREED)
  return settle(agreed ? await answer(true) : invited, isHeld)
}

async function settle(invited: Invited, isHeld: boolean): Promise<Next> {
  const { state, kind, email, business } = invited
  if (state === 'joined') return kind === 'firm' ? 'agency' : 'home'
  if (state === 'other' && isHeld) {
    showForm()
    say(
      'msg',
      html`This invitation is for <b>${email}</b>. <a href="index.html">Go on as ${personOnDevice()?.email}</a>`,
    )
    return null
  }
  if (state === 'other') leaveNotice(`The invitation is for ${email}. You signed in with another address.`)
  if (state === 'gone')
    leaveNotice(
      'That invitation was taken up or withdrawn. If you still need one, ask whoever sent it to invite you again.',
    )
  if (state === 'declined')
    leaveNotice(`You haven't joined ${business}. The link works as long as the invitation stands.`)
  if (state === 'taken')
    await ask({ title: `You can't join ${business} with this login`, text: whyNot(invited), yes: 'Go on' })
  if (state !== 'open') return 'home'

  let after: Invited | undefined
  await ask({
    title: invited.way === 'back' ? `Come back to ${business}?` : `Join ${business}?`,
    text: whatChanges(invited),
    yes: 'Join',
    no: 'Not now',
    act: async (joins) => void (after = await answer(joins)),
  })
  return settle({ business, ...after! }, isHeld)
}

async function answer(joins: boolean): Promise<Invited> {
  const { data, error } = await supa.rpc('answer_invitation', { p_id: invitation!, p_join: joins })
  if (error) {
    await leaveIfLoggedOut()
    throw error
  }
  return data as unknown as Invited
}

/** Whoever was archived meanwhile is nobody here any more: the page begins anew, with its form. */
async function leaveIfLoggedOut(): Promise<void> {
  if (personOnDevice()) return
  window.location.reload()
  await untilGone()
}

const GETS = {
  crew: 'You get the time clock, your jobs and your pay.',
  office: 'You work in its office, with the rights that its owner gave you.',
  firm: 'You keep the books of its clients.',
}

function whatChanges({ way, kind, now }: Invited): Markup {
  const changes = {
    new: 'Its office sees your name, email, phone number and date of birth.',
    left: `Its office sees your name, email, phone number and date of birth. Your hours and pay at ${now} stay there, and this login no longer opens them.`,
    back: 'Your login is switched on again, with the hours and pay that you had.',
    moves:
      kind === 'crew'
        ? 'You sign in to the time clock instead of the office.'
        : 'You sign in to the office instead of the time clock.',
    beside: 'What you have here already stays as it is.',
  }
  return html`<p>${GETS[kind!]} ${changes[way as keyof typeof changes]}</p>`
}

function whyNot({ way, now, business }: Invited): Markup {
  const other = `Ask ${business} to invite another address of yours`
  if (way === 'locked') return html`<p>Your account is suspended.</p>`
  if (way === 'owner')
    return html`<p>It opens ${now || 'a business of yours'}, and a login has one place. ${other}.</p>`
  return html`<p>You work for ${now} with it. ${other}; or, if you have left ${now}, ask them to archive you and open the link again.</p>`
}

interface Question {
  title: string
  text: Markup
  yes: string
  no?: string
  /** What an answer does. When it fails the question stays, with the reason. */
  act?: (yes: boolean) => Promise<void>
}

/** Asks in the place of the form. */
function ask({ title, text, yes, no, act }: Question): Promise<boolean> {
  delete document.documentElement.dataset.signedIn
  $('invitation')?.remove()
  const card = document.createElement('section')
  card.id = 'invitation'
  card.className = 'fold'
  draw(
    card,
    html`<h1>${title}</h1>${text}<div class="choices"><button type="button" class="btn full" value="yes">${yes}</button>
      ${no && html`<button type="button" class="btn quiet full">${no}</button>`}</div><p class="msg" role="status"></p>`,
  )
  document.querySelector('.door > .brand')!.after(card)
  card.querySelector('button')!.focus()
  return new Promise((resolve) => {
    for (const button of card.querySelectorAll('button')) {
      button.addEventListener('click', () =>
        busy(button, async () => {
          const isYes = button.value === 'yes'
          try {
            await act?.(isYes)
            resolve(isYes)
            await untilGone()
          } catch (error) {
            say(card.querySelector('.msg'), whyUnsaved('answer', error as Error), 'err')
          }
        }),
      )
    }
  })
}
