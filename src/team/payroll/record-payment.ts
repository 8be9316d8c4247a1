import { logAudit } from '../../business/audit'
import { fmtHrs } from '../../business/hours'
import { deduction } from '../../business/pay'
import { METHODS } from '../../business/payment-method'
import { settingsOf, todayAt } from '../../business/settings'
import { supa } from '../../core/client'
import { uuid } from '../../core/device/ids'
import { openDialog } from '../../core/dialog'
import { explain, isConnectionLost } from '../../core/failure'
import { currencySign, money } from '../../core/format'
import { money2 } from '../../core/money'
import { saveNew, sentBefore } from '../../core/save-new'
import { toast } from '../../core/toast'
import { hearNews } from '../../core/up-to-date'
import { load, manager } from '../manager'
import type { Ledger } from '../team'
import { balances } from './figures'
import { type Adjustment, adjustmentOf, netPay } from './net'
import { mayChangePay } from './rights'

export async function _recordPay(worker: string, team: Ledger): Promise<void> {
  if (!mayChangePay()) return
  const { business } = manager
  const { unassigned } = team.warehouse
  const balance = balances(team, settingsOf(business)).find(({ person }) => person.id === worker)
  const owed = Math.max(0, balance?.owing ?? 0)
  const lines = (balance?.person.pay_adjustments ?? []) as Partial<Adjustment>[]
  const net = Math.max(0, netPay(owed, owed ? lines.map(adjustmentOf) : []))
  const [adjusted] = deduction(money2(owed - net))
  const whole = Math.abs(money2(owed - net)).toFixed(2)
  const about = owed && ` They're currently owed ${money(owed)} (all-time — edit if you're paying a different amount).`
  const taken = net !== owed && ` Their pay adjustments make ${money(net)} of it.`
  const values = await openDialog({
    title: '💳 Record payment',
    note: `Record a payment made to this worker.${about || ''}${taken || ''}`,
    okText: 'Save payment',
    fields: [
      {
        name: 'amount',
        label: `Amount (${currencySign().trim()})`,
        type: 'number',
        placeholder: '0.00',
        value: net ? net.toFixed(2) : '',
        required: true,
      },
      ...(taken
        ? [
            {
              name: 'deducted',
              label: `${adjusted} (${currencySign().trim()})`,
              type: 'number',
              value: whole,
              hint: '— of a part payment its share',
            },
          ]
        : []),
      { name: 'method', label: 'Method', type: 'select', options: METHODS },
      { name: 'paid_on', label: 'Date paid', type: 'date', value: todayAt(business) },
      { name: 'note', label: 'Note (optional)', placeholder: 'Pay period, reference…' },
      ...(unassigned.count
        ? [
            {
              name: 'reviewed',
              label: `I've reviewed the ${fmtHrs(unassigned.hours)} h of warehouse time not yet assigned to a payroll worker`,
              type: 'checkbox',
            },
          ]
        : []),
    ],
    validate: ({ amount, reviewed }) => {
      if (!(Number(amount) > 0)) return 'Enter an amount greater than 0.'
      if (!unassigned.count || reviewed) return
      return 'Review the unassigned warehouse hours above the payroll table first, then tick the box.'
    },
  })
  if (!values) return
  // Left as it was proposed, it is meant for the whole of what is owed.
  const share = values.deducted === whole && net ? Math.min(1, Number(values.amount) / net) : 1
  const payment = {
    employer: business,
    worker,
    amount: Number(values.amount),
    ...(values.deducted && { deducted: money2(Math.sign(owed - net) * Number(values.deducted) * share) }),
    method: values.method || null,
    note: values.note.trim() || null,
    recorded_by: window.__auditActor ?? null,
    ...(values.paid_on && { paid_on: values.paid_on }),
  }
  const id = sentBefore('worker_payments', payment) ?? uuid()
  const other = await paidMeanwhile(worker, [id, ...team.pays.map((known) => known.id)])
  if (other && !(await askWhetherBoth(other, money(values.amount)))) return load()
  const save = () => saveNew('worker_payments', { id, ...payment })
  let { error } = await save()
  // It may have arrived all the same. Sent once more it is the same payment.
  if (error && isConnectionLost(error.message)) error = (await save()).error
  if (error) {
    // Where no answer came at all, the list shows whether it did.
    if (isConnectionLost(error.message)) hearNews()
    return toast(`Couldn't save the payment: ${explain(error.message)}`)
  }
  void logAudit('payroll', 'paid', id, `${team.nameOf.get(worker) ?? 'Worker'} · ${money(values.amount)}`)
  void load()
}

/** What somebody else in the office, or this person a moment ago, paid that the proposed amount doesn't know of. */
async function paidMeanwhile(worker: string, known: string[]): Promise<{ amount: number } | undefined> {
  const payments = supa.from('worker_payments').select('id, amount').eq('employer', manager.business)
  const { data } = await payments.eq('worker', worker).eq('voided', false)
  return data?.find(({ id }) => !known.includes(id))
}

async function askWhetherBoth({ amount }: { amount: number }, entered: string): Promise<boolean> {
  const answer = await openDialog({
    title: 'This worker has just been paid',
    note: `A payment of ${money(amount)} was recorded after you opened this page. Record your ${entered} as well only if you paid both.`,
    okText: 'Record both',
  })
  return Boolean(answer)
}
