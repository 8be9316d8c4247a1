import type { Context } from './context'
import { sendMail, sendText } from './providers/messages'
import { asEssential } from './room'
import type { Work } from './scheduled-work'

interface Alarm {
  business: string
  email: string | null
  phone: string | null
  title: string
  body: string
}

/** Raises the alarm for people who work alone and don't check in. */
export const loneWorkers: Work = {
  name: 'lone_worker_sweep',
  schedule: '* * * * *',
  every: 30_000,
  run: (context) => asEssential(() => raiseAlarms(context)),
}

/** Tells the office of everybody who is overdue, on the bell and by whatever reaches people away from their desks. */
export async function raiseAlarms(context: Context): Promise<void> {
  const { rows } = await context.database.query<Alarm>('select * from lone_worker_sweep()')
  await Promise.all(rows.flatMap((alarm) => [mail(context, alarm), text(context, alarm)]))
}

async function mail(context: Context, { business, email, title, body }: Alarm): Promise<void> {
  if (!email) return
  const address = `${context.origin}/app/dashboard.html?as=${business}#view-team-safety`
  await sendMail(context, {
    to: email,
    subject: title,
    text: {
      text: [body],
      button: { label: 'See who works alone', address },
      note: 'This comes again until somebody takes it on.',
    },
    business,
  })
}

async function text(context: Context, { phone, title, body }: Alarm): Promise<void> {
  if (phone) await sendText(context, { to: phone, body: `${title}. ${body}` })
}
