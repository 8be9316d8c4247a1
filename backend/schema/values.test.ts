/*
 * Sends out-of-range dates and an oversized text through the API clients and checks that the
 * refusal is a sentence people can act on.
 */
import { expect, test } from 'vitest'
import { backendForTest } from '../../tests/backend'
import { firm } from '../seed/world'

test('a date that nobody means is refused in words, and leaves the platform’s figures alone', async () => {
  const backend = await backendForTest()
  const pay = async (paid_on: string) => {
    const invoice = { owner: firm, amount: 5, amount_paid: 5, status: 'paid', issued_on: '2026-01-05', paid_on }
    return (await backend.client('owner').from('invoices').insert(invoice)).error?.message
  }
  for (const typo of ['5874897-12-31', '0026-01-05', 'infinity']) {
    expect(await pay(typo)).toBe(`The date ${typo} can't be right. Correct it, then try again.`)
  }
  // Unusual but possible years are stored. Both rows stay in the table, so the metrics call below
  // has to work through them without an error.
  for (const far of ['1642-01-05', '2999-12-31']) expect(await pay(far)).toBeUndefined()
  expect((await backend.client('boss').rpc('admin_growth_metrics')).error).toBeNull()
})

test('a name of megabytes is refused, and closes nobody’s lists', async () => {
  const { client } = await backendForTest()
  // Five characters repeated two million times make a text of 10,000,000 characters.
  const business_name = 'Holt '.repeat(2_000_000)
  const { error } = await client('owner').from('client_settings').update({ business_name }).eq('client_id', firm)
  expect(error?.message).toBe('A text in this is too long to be saved. Shorten it, then try again.')
  const review = { name: 'Holt', rating: 5, quote: business_name }
  // The limit isn't tied to one table: a review gets the same sentence as the settings.
  expect((await client('owner').from('reviews').insert(review)).error?.message).toBe(error?.message)
})
