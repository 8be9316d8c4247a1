/*
 * Asks for the details of a payment to a worker and stores it in `worker_payments`. `readDue`
 * works out what is owed and what the pay adjustments make of it, once before the dialog opens and
 * again at each attempt to save, so a change made by somebody else in between is noticed. One id
 * serves all attempts of a dialog, which lets the second reading leave out a payment that was
 * stored although its answer got lost. After a successful save the page is loaded anew.
 */
import { logAudit } from '../../business/audit'
import { fmtHrs } from '../../business/hours'
import { byWorker, deduction } from '../../business/pay'
import { METHODS } from '../../business/payment-method'
import { settingsOf, todayAt } from '../../business/settings'
import { uuid } from '../../core/device/ids'
import { explain, isConnectionLost } from '../../core/failure'
import { currencySign, money } from '../../core/format'
import { hasSent } from '../../core/has-sent'
import { doubtIn, money2 } from '../../core/money'
import { saveNew } from '../../core/save-new'
import { load, manager, nameOf, renewTeam } from '../manager'
import { readLedger } from '../reading'
import { allBalances } from './figures'
import { type Adjustment, adjustmentOf, fixedLeft, fixedShare, netPay } from './net'
import { mayChangePay } from './rights'

const LOST =
  'The connection dropped, so the payment may not have been recorded. Press Save payment again: it counts only once.'

export async function _recordPay(worker: string): Promise<void> {
  if (!mayChangePay()) return
  const { business } = manager
  // The page may have been read this morning, and somebody has corrected hours or paid since.
  const due = await readDue(worker)
  // The operator may have gone on to another client, whom this person doesn't work for.
  if (manager.business !== business) return
  const { owed, net, unassigned } = due
  // Positive when the adjustments take something off, negative when they add: owed 1000 and net
  // 900 gives 100, net 1050 gives -50. The dialog shows the amount without its sign, and `save`
  // puts the sign back.
  const taken = money2(owed - net)
  const whole = Math.abs(taken).toFixed(2)
  const about = owed && ` They're currently owed ${money(owed)} (all-time — edit if you're paying a different amount).`
  const adjusted = taken && ` Their pay adjustments make ${money(net)} of it.`
  // Made once per dialog and not in `save`, so that pressing Save again after a lost connection
  // sends the same payment and not a second one.
  const id = uuid()
  // The debt the operator was last told of; `save` lowers it when it reports a smaller one.
  let known = owed
  const isSent = await hasSent({
    title: '💳 Record payment',
    note: `Record a payment made to this worker.${about || ''}${adjusted || ''}`,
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
              label: `${deduction(taken)[0]} (${currencySign().trim()})`,
              type: 'number',
              value: whole,
              hint: due.left < 1 ? '— of the fixed lines what the last payment left' : '— of a part payment its share',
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
      // Written as a negated comparison so that text which is no number is refused too: NaN > 0 is
      // false, as is 0 > 0 for an empty field.
      if (!(Number(amount) > 0)) return 'Enter an amount greater than 0.'
      if (!unassigned.count || reviewed) return doubtIn(amount)
      return 'Review the unassigned warehouse hours above the payroll table first, then tick the box.'
    },
    async save(values) {
      // The id keeps an earlier attempt of this same payment from passing for somebody else's.
      const now = await readDue(worker, id)
      // Stops once for each drop. If 500 has become 300, the first press only tells of it, and the
      // next one compares 300 with 300 and goes on. A debt that has grown doesn't stop the save.
      if (now.owed < known) {
        known = now.owed
        return `Somebody has paid this worker or corrected their hours meanwhile: they are owed ${money(known)} now. Press Save payment again if you paid this amount all the same.`
      }
      // Uses the debt and the `left` of the first reading with the adjustment lines of the second,
      // so only a change in those lines can make a difference.
      if (owed && Math.max(0, netPay(owed, now.lines, due.left)) !== net) {
        return 'Their pay adjustments have changed meanwhile, so nothing was saved. Cancel, and record the payment again.'
      }
      const amount = Number(values.amount)
      // Left as it was proposed, it is meant for the whole of what is owed.
      const share = values.deducted === whole && net ? Math.min(1, amount / net) : 1
      // With 1000 owed, 900 net and the proposed 100.00 untouched, paying 450 gives a share of 0.5
      // and a deduction of 50; paying 1000 is capped at a share of 1 and keeps 100. A figure the
      // operator typed is taken in full. Without adjustments the sign is 0, and so is the result.
      const deducted = money2(Math.sign(taken) * Number(values.deducted ?? 0) * share)
      const { error, id: stored } = await saveNew('worker_payments', {
        id,
        employer: business,
        worker,
        amount,
        deducted,
        fixed_share: fixedShare({ amount, deducted }, { ...due, left: now.left }),
        method: values.method || null,
        note: values.note.trim() || null,
        recorded_by: window.__auditActor ?? null,
        ...(values.paid_on && { paid_on: values.paid_on }),
      })
      if (error) return isConnectionLost(error.message) ? LOST : `Couldn't save the payment: ${explain(error.message)}`
      // Written only after the payment is stored, and not waited for.
      void logAudit('payroll', 'paid', stored, () => `${nameOf(worker)} · ${money(amount)}`)
    },
  })
  if (isSent) void load()
}

/** What somebody is owed by now, apart from the payment that is being made, and what their pay adjustments make of it. */
async function readDue(worker: string, payment?: string) {
  // Taken before the first wait, so the ledger and the settings belong to the same business even
  // if the page moves on meanwhile.
  const { business } = manager
  const ledger = await readLedger(business, await renewTeam())
  const pays = ledger.pays.filter(({ id }) => id !== payment)
  const balance = allBalances({ ...ledger, pays }, settingsOf(business)).find(({ person }) => person.id === worker)
  // Somebody without a balance, or paid more than they earned, is owed 0 here and never a negative
  // amount.
  const owed = Math.max(0, balance?.owing ?? 0)
  const lines = ((balance?.person.pay_adjustments ?? []) as Partial<Adjustment>[]).map(adjustmentOf)
  const left = fixedLeft(byWorker(pays).get(worker) ?? [])
  // With nothing owed, net stays 0 and the adjustment lines aren't applied at all.
  const net = owed && Math.max(0, netPay(owed, lines, left))
  return { owed, lines, left, net, unassigned: ledger.warehouse.unassigned }
}
