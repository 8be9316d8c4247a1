/*
 * Writes the address that a person logs in with onto their `profiles` row, starting the dialog
 * from the one `emailOf` gives. A missing right, a cancelled dialog, an error or an update that
 * `hasChanged` turns down ends it early, so the audit entry and the success message stand only for
 * a change that went through.
 */
import { logAudit } from '../../business/audit'
import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { hasChanged } from '../../core/has-changed'
import { toast } from '../../core/toast'
import { load, nameOf } from '../manager'
import { mayChangePay } from './rights'
import { emailOf } from './stub'

/** Ties what the office keeps of a person to the address that they sign in with, so that they see their pay. */
export async function _connectLogin(worker: string): Promise<void> {
  if (!mayChangePay()) return
  const name = nameOf(worker)
  const values = await openDialog({
    title: `🔗 Connect ${name}'s login`,
    note: `Enter the email ${name} logs in with. This links their pay to their login so they can see their payments in the app — their login email and this must be the same.`,
    fields: [
      {
        name: 'email',
        label: 'Login email',
        type: 'email',
        value: emailOf(worker),
        placeholder: 'name@example.com',
        required: true,
      },
    ],
    validate: ({ email }) => !/.@.+\../.test(email) && 'Enter a valid email.',
    okText: 'Connect login',
  })
  if (!values) return
  const email = values.email.trim()
  // Without `select('id')` the answer would carry no rows, and an update that met none would look
  // like a success.
  const answer = await supa.from('profiles').update({ email }).eq('id', worker).select('id')
  if (answer.error) return toast(`Couldn't connect the login: ${explain(answer.error.message)}`)
  if (!(await hasChanged(answer))) return
  void logAudit('payroll', 'link_login', worker, `${name} · ${email}`)
  toast(`Connected ✓\n\nOnce ${name} logs in with ${email} and opens “My pay,” their payments will show.`)
  await load()
}
