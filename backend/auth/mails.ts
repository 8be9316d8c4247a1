import type { Context } from '../context'
import { sendMail } from '../providers/messages'

// What the sign-in service writes. Each mail has one button.

export function mailConfirmation(context: Context, to: string, address: string) {
  return sendMail(context, {
    to,
    subject: 'Confirm your email for Wrenfold',
    text: {
      text: ['Hi,', 'You’re nearly there. Confirm that this is your email address and you can start using Wrenfold.'],
      button: { label: 'Confirm my email', address },
      note: 'The link works once and for 24 hours. If you didn’t create an account, ignore this email.',
    },
  })
}

/** The page answers alike whether an address is known or not; its owner learns here what happened. */
export function mailKnownAccount(context: Context, to: string, address = `${context.origin}/app/`) {
  return sendMail(context, {
    to,
    subject: 'You already have a Wrenfold account',
    text: {
      text: [
        'Hi,',
        'Somebody tried to use this email address for a Wrenfold account, and it already has one. Nothing was changed.',
        'If it was you, sign in as usual. If you don’t remember your password, choose “Forgot password?” there.',
      ],
      button: { label: 'Go to sign-in', address },
      note: 'If it wasn’t you, ignore this email.',
    },
  })
}

export function mailPasswordReset(context: Context, to: string, address: string) {
  return sendMail(context, {
    to,
    subject: 'Reset your Wrenfold password',
    text: {
      text: ['Hi,', 'You asked to reset your password. Choose a new one here.'],
      button: { label: 'Choose a new password', address },
      note: 'The link works once and for one hour. If you didn’t ask for it, ignore this email: your password stays as it is.',
    },
  })
}

export function mailInvitation(context: Context, to: string, address: string, why = '') {
  return sendMail(context, {
    to,
    subject: 'Your Wrenfold account is ready',
    text: {
      text: ['Hi,', `${why || 'An account on Wrenfold has been set up for you.'} Choose a password and you’re in.`],
      button: { label: 'Choose my password', address },
      note: 'The link works once and for seven days. If you weren’t expecting this, ignore this email.',
    },
  })
}

export function mailEmailChange(context: Context, to: string, address: string) {
  return sendMail(context, {
    to,
    subject: 'Confirm your new email for Wrenfold',
    text: {
      text: ['Hi,', 'Confirm this address, and from then on you sign in to Wrenfold with it.'],
      button: { label: 'Confirm my new email', address },
      note: 'The link works once and for 24 hours. If you didn’t ask for this change, ignore this email.',
    },
  })
}

/** To the address that a person signed in with until now: the one place where a thief can't answer for them. */
export function mailAddressChanged(context: Context, to: string, now: string, address: string) {
  return sendMail(context, {
    to,
    subject: 'Your Wrenfold sign-in email was changed',
    text: {
      text: ['Hi,', `From now on you sign in to Wrenfold with ${now}. If that was you, there is nothing to do.`],
      ...WAY_BACK,
      button: { ...WAY_BACK.button, address },
    },
  })
}

export function mailPasswordChanged(context: Context, to: string, address: string) {
  return sendMail(context, {
    to,
    subject: 'Your Wrenfold password was changed',
    text: {
      text: ['Hi,', 'Your account has a new password. If that was you, there is nothing to do.'],
      ...WAY_BACK,
      button: { ...WAY_BACK.button, address },
    },
  })
}

const WAY_BACK = {
  button: { label: 'It wasn’t me' },
  note: 'The button signs every device out and lets you choose a new password. It works once and for seven days.',
}
