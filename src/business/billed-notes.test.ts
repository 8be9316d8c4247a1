/*
 * Checks what a biller reads and has to tick when work is already on invoices, starting from one
 * job with 1,000 agreed, 300 billed and 700 left. Later cases copy that job and override a few
 * amounts.
 */
import { expect, test } from 'vitest'
import { type Billing, tellBilled, tellMore } from './billed-notes'

/**
 * Net equals total, so restOf sees no tax and leaves out "(taxes included)".
 */
const amount = (total: number) => ({ net: total, total })
const invoice = { id: '1', number: 'INV-7', issued_on: '2026-03-02', amount: 300 }
const partly: Billing = {
  agreed: amount(1000),
  billed: amount(300),
  left: amount(700),
  offered: amount(700),
  invoices: [invoice],
}

test('whoever bills work again reads what is billed and what is left, and bills all of it only on purpose', () => {
  const before = tellBilled(partly)
  expect(before.note).toMatch(
    /300\.00 of this is billed already:\nINV-7, .*: .*300\.00\n\n.*700\.00 is left of the .*1,000\.00/,
  )
  expect([before.validate({ beyond: false }), before.isBeyond({ beyond: true })]).toEqual([false, true])
  // With 0 offered nothing is due, so validate objects until the box is ticked.
  const done = tellBilled({ ...partly, billed: amount(1000), left: amount(0), offered: amount(0) })
  expect(done.validate({ beyond: false })).toMatch(/Tick the box/)
  expect(done.validate({ beyond: true })).toBe(false)
  // 200 offered is less than the 700 left, so the note names the part that is due.
  expect(tellBilled({ ...partly, offered: amount(200) }).note).toMatch(/, .*200\.00 of it due now/)
  // Drawn as far as the work has come.
  const drawn = tellBilled({ ...partly, offered: amount(0) })
  expect([drawn.note, drawn.validate({})]).toEqual([
    expect.stringMatching(/none of it due yet/),
    expect.stringMatching(/Tick the box/),
  ])
  // No invoices and 1,000 left give an empty note, which lets tellMore write its own from `left`
  // and add the box.
  const first = tellMore(tellBilled({ ...partly, billed: amount(0), left: amount(1000), invoices: [] }))
  expect([first.note, first.fields.length, first.isBeyond({ beyond: true })]).toEqual([
    expect.stringMatching(/1,000\.00 before taxes was agreed/),
    1,
    true,
  ])
  // 300 is billed, but there is no invoice to name and 700 is left.
  expect(tellBilled({ ...partly, invoices: [] }).note).toBe('')
  // At the price of the catalogue.
  const whole = tellBilled({ ...partly, agreed: null, left: null, offered: amount(0) })
  expect([whole.note, whole.validate({})]).toEqual([
    expect.stringMatching(/^This is billed already:\nINV-7, .*300\.00$/),
    expect.stringMatching(/Tick the box/),
  ])
})
