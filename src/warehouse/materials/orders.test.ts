import { afterAll, beforeAll, expect, test } from 'vitest'
import { firm, idOf, known } from '../../../backend/seed/world'
import { startBackend, type TestBackend } from '../../../tests/backend'
import { openPage } from '../../../tests/browser'

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  await backend.sql('delete from purchase_order_lines')
  await backend.sql('delete from purchase_orders')
})
afterAll(() => backend?.close())

async function request(name: string, items: object[], rest: object = {}): Promise<string> {
  const id = idOf(`order ${name}`)
  const row = { id, employer: firm, job_id: known.project.id, status: 'pending_office', vendor: name, items, ...rest }
  const { error } = await backend.client('office').from('purchase_orders').insert(row)
  expect(error).toBeNull()
  return id
}

test('a request is priced with what was paid last and ordered; what comes too late says so', async () => {
  await request('Emco', [{ name: 'Copper pipe', qty: 1, cost: 4.1 }], {
    status: 'ordered',
    decided_at: '2026-01-02T10:00Z',
  })
  const wanted = await request('', [{ name: 'copper pipe', qty: 10, unit: 'ft', cost: null }])
  const doomed = await request('Rona', [{ name: 'Saw', qty: 1 }])
  const page = await openPage(backend, 'dashboard.html#view-team-materials', { as: 'office', expectedErrors: /403/ })
  const list = page.locator('#mo-q-list')
  await list.locator(`[data-id="${wanted}"]`).getByText('Review →').click()
  await page.getByRole('button', { name: 'Use $4.10' }).click()
  await expect.poll(() => page.locator('#mo-q-total').textContent()).toBe('$41.00')
  expect(await page.locator('#mo-q-vendor').inputValue()).toBe('Emco')

  // The crew needs more meanwhile.
  const changed = [{ name: 'copper pipe', qty: 20, unit: 'ft', cost: null }]
  await backend.client('office').from('purchase_orders').update({ items: changed }).eq('id', wanted)
  await page.locator('#mo-q-order').click()
  await page.locator('#mo-q-msg2').getByText('Somebody changed this order meanwhile.').waitFor()
  await page.getByRole('button', { name: 'Back to list' }).click()
  await list.locator(`[data-id="${wanted}"]`).getByText('Review →').click()
  await page.getByRole('button', { name: 'Use $4.10' }).click()
  await page.locator('#mo-q-order').click()
  await page.locator('#mo-q-msg').getByText('$82.00 posted to expenses ✓').waitFor()
  await list.locator(`[data-id="${wanted}"]`).getByText('Ordered', { exact: false }).first().waitFor()
  expect(await backend.sql('select amount, job_id from expenses where purchase_order_id = $1', [wanted])).toEqual([
    { amount: '82.00', job_id: known.project.id },
  ])

  await backend.client('owner').rpc('order_purchase', { p_po: doomed })
  await list.getByRole('button', { name: 'Delete: Rona' }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByText('Nothing was changed').waitFor()
  expect(await backend.sql('select status from purchase_orders where id = $1', [doomed])).toEqual([
    { status: 'ordered' },
  ])
})
