import { logAdmin } from '../../business/audit'
import { changesTo } from '../../core/changes'
import { type Configuration, supa } from '../../core/client'
import { copyText } from '../../core/copy'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { today10 } from '../../core/format'
import { say } from '../../core/page'
import { invitationFor } from './invitation'
import type { Target } from './stages'

declare module '../../core/client' {
  interface Configuration {
    /** Who signs the invitations of the platform's owner, and the referral code that they carry. */
    INVITE_SIGNER?: string
    HOUSE_REF?: string
  }
}

/** What isn't named stays as it is stored. Where `known` is no longer what is stored, another page was faster. */
export const save = (entered: Partial<Target> & { id: string; known?: Record<string, string> }) =>
  supa.rpc('admin_cohort_upsert', { p: entered })

const FIELDS: [name: keyof Target, label: string][] = [
  ['name', 'Name'],
  ['business', 'Business'],
  ['trade', 'Trade'],
  ['city', 'City'],
  ['region', 'Province / state'],
  ['email', 'Email'],
  ['phone', 'Phone'],
  ['source', 'How we know them'],
  ['contacted_at', 'Contacted (YYYY-MM-DD)'],
  ['demo_at', 'Demo (YYYY-MM-DD)'],
  ['status', 'Status (open | won | lost | parked)'],
  ['lost_reason', 'If lost, why'],
  ['note', 'Note'],
]

/** Asks for a new contractor, or for what is to be corrected about one. Answers whether anything was stored. */
export async function enter(target?: Target): Promise<boolean> {
  const id = target?.id ?? uuid()
  const known = Object.fromEntries(FIELDS.map(([name]) => [name, String(target?.[name] ?? '')]))
  const entered = await openDialog({
    title: target ? 'Edit contractor' : 'Add a contractor',
    note: 'Names in the first column, dates in the rest. Email = the address they will sign up with; the row links itself to their tenant when they do.',
    fields: FIELDS.map(([name, label]) => ({
      name,
      label,
      type: name === 'note' ? 'textarea' : 'text',
      value: known[name] || (name === 'status' ? 'open' : ''),
    })),
    okText: target ? 'Save' : 'Add',
    async save(values) {
      const { error } = await save(target ? { ...changesTo(known, values), id, known } : { ...values, id })
      return error && explain(error.message)
    },
  })
  if (!entered) return false
  void logAdmin(target ? 'cohort_edit' : 'cohort_add', 'cohort_target', id, entered.name)
  say('cb-msg', target ? 'Saved.' : 'Added.', 'ok')
  return true
}

/** Offers a text message that invites a contractor. Whoever has it on the clipboard has contacted them, unless they had before. */
export async function invite(target: Target): Promise<boolean> {
  const { id, name, contacted_at } = target
  const { INVITE_SIGNER, SITE_URL, HOUSE_REF }: Configuration = window.WRENFOLD_CONFIG ?? {}
  const text = invitationFor(target, {
    name: INVITE_SIGNER || window.__auditActorName?.split(' ')[0] || '',
    site: (SITE_URL || window.location.origin).replace(/\/+$/, ''),
    code: HOUSE_REF ?? '',
  })
  const copied = await openDialog({
    title: `Invite text for ${name}`,
    note: "Edit if you like, then Copy. Copying marks the row as contacted today if it isn't already. Paste it into a text message or WhatsApp; the link carries the house referral code so the introduction is recorded when they sign up.",
    fields: [{ name: 'txt', label: 'Message', type: 'textarea', value: text }],
    okText: 'Copy',
    save: async ({ txt }) =>
      !(await copyText(txt.trim() || text)) &&
      "Couldn't reach the clipboard — select and copy from the dialog next time.",
  })
  if (!copied) return false
  say('cb-msg', 'Copied. Paste it into your text message.', 'ok')
  if (contacted_at) return false
  const { error } = await save({ id, contacted_at: today10(), known: { contacted_at: '' } })
  if (!error) void logAdmin('cohort_stage', 'cohort_target', id, 'contacted_at (invite copied)')
  return true
}
