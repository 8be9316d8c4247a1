/*
 * Times the warehouse view with 20,000 materials against the demo owner's stock: opening it,
 * searching it and booking a movement. Both pages are signed in and loaded once, then reused in
 * that order. The search restores the list after itself, while each movement adds to the stock for
 * good.
 */
import type { Page } from 'playwright-core'
import type { Context } from '../../backend/context'
import { otherFirm } from '../../backend/seed/world'
import type { Compare } from './main'
import { openStage } from './stage'

/** Needs the built pages: `npm run build`. */
export default async function warehouse(compare: Compare): Promise<void> {
  const stage = await openStage()
  await fill(stage.context, otherFirm)
  const [few, many] = [await stage.page('owner'), await stage.page('other')]
  for (const page of [few, many]) {
    await page.goto(`${stage.url}/app/dashboard.html#view-warehouse`)
    await page.locator('#wh-list tr:nth-child(5)').waitFor()
  }
  // The fifth row stands for a drawn list, so both firms need at least five.
  const open = (page: Page) => () => page.reload().then(() => page.locator('#wh-list tr:nth-child(5)').waitFor())
  /** A pause of its own lies between the typing and the search of a long list. */
  const search = (page: Page) => async () => {
    const field = page.locator('#view-warehouse input[type="search"]').first()
    await field.fill('nothing like it')
    await page.locator('#wh-list tr:visible').filter({ hasText: /pipe/i }).first().waitFor({ state: 'hidden' })
    await field.fill('')
    await page.locator('#wh-list tr:visible').filter({ hasText: /pipe/i }).first().waitFor()
  }
  const receive = (page: Page) => async () => {
    // Goes through the page's own client with its signed-in session. The two lookups for a
    // material and a place are part of the time, for both firms alike.
    await page.evaluate(async () => {
      const { supa } = window.WF
      const { data } = await supa!.from('materials').select('id').limit(1).single()
      const { data: places } = await supa!.from('stock_locations').select('id').limit(1).single()
      await supa!.rpc('stock_move', { p_material: data!.id, p_location: places!.id, p_delta: 1, p_kind: 'receive' })
    })
  }
  await compare('opening the stock of 20,000 materials at 10 places, against twenty', 4, {
    floor: open(few),
    measured: open(many),
  })
  await compare('looking for one of them', 6, { floor: search(few), measured: search(many) })
  await compare('a movement', 2, { floor: receive(few), measured: receive(many) })
  await stage.close()
}

/**
 * Each material lies at two of the ten depots, which makes 40,000 stock levels. Depots are
 * numbered from 0 to fit the remainder: material 19 goes to depots 9 and 2. The two always differ,
 * as they are three apart modulo ten. Twice 20 on hand agrees with the 40 recorded on the
 * material.
 */
async function fill({ database }: Context, business: string): Promise<void> {
  await database.query(
    `with place as (
       insert into stock_locations (employer, name, kind)
       select $1, 'Depot ' || n, 'warehouse' from generate_series(1, 10) n returning id),
     numbered as (select id, row_number() over () - 1 as n from place),
     material as (
       insert into private.materials (employer, name, unit, category, qty_on_hand, avg_cost, reorder_level)
       select $1, 'Pipe ' || n, 'ft', 'Piping', 40, 2.5, 3 from generate_series(1, 20000) n returning id)
     insert into stock_levels (employer, location_id, material_id, on_hand)
     select $1, p.id, m.id, 20
     from (select id, row_number() over () as n from material) m join numbered p on p.n in (m.n % 10, (m.n + 3) % 10)`,
    [business],
  )
  await database.query('analyze')
}
