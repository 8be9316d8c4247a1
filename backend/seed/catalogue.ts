/*
 * Holds the price list of the demo firm and writes it to the database, together with one package
 * put together from it. The table's cells are text, so the mapping after it overrides the prices
 * with numbers and adds ids, tax settings and the active flag, while type, unit and category pass
 * through as they are. The package is worked out from the finished list when the module loads, so
 * a price changed in the table reaches the list, the package's lines and its total alike. `ITEMS`
 * has to stay above `TANK_SWAP` for that reason.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { firm, idOf } from './world'

/** What the firm sells. Permits are passed on as they were paid, without tax. */
export const ITEMS = table(`
  sku  | name                                     | item_type | unit      | rate | cost_price | category | description
  CALL | Service call                             | labor     | Each      | 129  | 46         | Service  | Travel within the city and the first half hour on site
  HR   | Labour, journeyman                       | labor     | Hour      | 138  | 46         | Service  |
  APP  | Labour, apprentice                       | labor     | Hour      | 98   | 33         | Service  |
  AFT  | After-hours surcharge                    | labor     | Flat rate | 185  | 60         | Service  | Evenings, weekends and holidays
  TRIP | Trip outside the city                    | labor     | Flat rate | 65   | 24         | Service  |
  DIAG | Heating diagnostic                       | labor     | Flat rate | 149  | 46         | Heating  | Combustion test, controls and a written finding
  TUNE | Furnace tune-up                          | labor     | Each      | 179  | 52         | Heating  | Clean, test and adjust; filter included
  BSVC | Boiler service                           | labor     | Each      | 289  | 92         | Heating  | Burner, heat exchanger, expansion tank and glycol test
  BFT  | Backflow test and tag                    | labor     | Each      | 115  | 32         | Service  | Report filed with the city
  CAM  | Camera inspection of the drain           | labor     | Flat rate | 325  | 85         | Drains   | Recording included
  AUG  | Main line cleared by auger               | labor     | Flat rate | 289  | 78         | Drains   |
  JET  | High-pressure drain cleaning             | labor     | Flat rate | 645  | 170        | Drains   |
  WH50 | Hot water tank, 50 gal power vent        | equipment | Each      | 2185 | 1240       | Heating  | Six-year tank warranty, expansion tank included
  WH40 | Hot water tank, 40 gal                   | equipment | Each      | 1465 | 780        | Heating  | Six-year tank warranty
  TNK  | Tankless water heater, condensing        | equipment | Each      | 4350 | 2380       | Heating  | Isolation valves and condensate line included
  FUR  | Furnace, 60,000 BTU, 96 % efficient      | equipment | Each      | 4650 | 2460       | Heating  | Ten-year parts warranty
  BLR  | Condensing boiler, 120,000 BTU           | equipment | Each      | 7850 | 4720       | Heating  |
  PUMP | Circulating pump                         | equipment | Each      | 465  | 228        | Heating  |
  STAT | Smart thermostat                         | equipment | Each      | 285  | 168        | Heating  |
  HUM  | Flow-through humidifier                  | equipment | Each      | 615  | 285        | Heating  |
  TOI  | Toilet, comfort height                   | material  | Each      | 485  | 248        | Fixtures | Seat, supply line and wax ring included
  KF   | Kitchen faucet, pull-down                | material  | Each      | 395  | 212        | Fixtures |
  BF   | Basin faucet                             | material  | Each      | 245  | 118        | Fixtures |
  SHV  | Shower valve, pressure-balanced          | material  | Each      | 365  | 176        | Fixtures |
  DISP | Garbage disposer, 3/4 hp                 | material  | Each      | 345  | 189        | Fixtures |
  SUMP | Sump pump with check valve               | material  | Each      | 595  | 270        | Drains   |
  BWV  | Backwater valve                          | material  | Each      | 780  | 310        | Drains   |
  PRV  | Pressure reducing valve                  | material  | Each      | 265  | 98         | Piping   |
  PEX  | PEX pipe, 1/2 in                         | material  | Feet      | 3.85 | 0.92       | Piping   |
  CU   | Copper pipe type L, 3/4 in               | material  | Feet      | 11.4 | 5.1        | Piping   |
  GAS  | Gas line, black iron, 1 in               | material  | Feet      | 27.5 | 8.4        | Piping   | Pressure-tested
  BBQ  | Gas outlet for a barbecue                | material  | Each      | 465  | 120        | Piping   |
  BIB  | Frost-free hose bib                      | material  | Each      | 215  | 48         | Fixtures |
  FIT  | Fittings and consumables                 | material  | Flat rate | 48   | 22         | Piping   |
  HAUL | Removal of the old unit                  | labor     | Flat rate | 75   | 30         | Service  | Recycled where it can be
  PRM  | Plumbing or gas permit                   | material  | Flat rate | 145  | 145        | Service  | City of Calgary
  POLY | Poly-B inspection                        | labor     | Flat rate | 199  | 60         | Service  | No longer offered on its own
`).map((item) => ({
  ...item,
  id: idOf(`item ${item.sku}`),
  owner: firm,
  name: item.name!,
  sku: item.sku!,
  description: item.description,
  rate: Number(item.rate),
  cost_price: Number(item.cost_price),
  tax_pct: item.sku === 'PRM' ? 0 : 5,
  tax_mode: item.sku === 'PRM' ? 'exempt' : 'gst_only',
  is_gst_eligible: item.sku !== 'PRM',
  is_pst_eligible: false,
  is_active: item.sku !== 'POLY',
}))

/**
 * The lines of the package, in the order given here. Each is a copy of name, price, cost and tax
 * flag, not a reference by sku, so the stored package keeps these values when an item is changed
 * later in the database. Three of the four lines bear GST; the permit does not, because its flag
 * is taken over from the item.
 */
const TANK_SWAP = ['WH50', 'HR', 'HAUL', 'PRM'].map((sku) => {
  // A sku that is missing from the table gets past the compiler because of the `!`, and then fails
  // on `item.name` while the module loads, before anything is inserted. Renaming a sku in the
  // table therefore means renaming it in this list too.
  const item = ITEMS.find((one) => one.sku === sku)!
  // The job takes three hours of labour and one of everything else. The hourly item also has no
  // description, which is why `desc` falls back to empty text below.
  const qty = sku === 'HR' ? 3 : 1
  return {
    name: item.name,
    desc: item.description ?? '',
    qty,
    rate: item.rate,
    gst: item.is_gst_eligible,
    pst: false,
    cost: item.cost_price,
  }
})

/**
 * Writes the items and the package in a single insert. The package is a row of the same table,
 * told apart by its `item_type` and by the lines it carries in `bundle_items`.
 */
export async function catalogue(connection: Connection): Promise<void> {
  // The rate of the package is the sum of quantity times rate over its lines: 2185 for the tank, 3
  // × 138 = 414 for labour, 75 for the removal and 145 for the permit, 2819 in all. It is a total
  // before tax, and there is no discount for taking the package. The retired inspection goes in as
  // well, with `is_active` false, so that it exists without being on offer. The package's id
  // follows the same pattern as the others, `item` and the sku, so SWAP must not be used as a sku
  // in the table.
  await insert(connection, 'items', [
    ...ITEMS,
    {
      id: idOf('item SWAP'),
      owner: firm,
      sku: 'SWAP',
      name: 'Tank swap, 50 gal',
      item_type: 'package',
      category: 'Heating',
      unit: 'Flat rate',
      rate: TANK_SWAP.reduce((sum, { qty, rate }) => sum + qty * rate, 0),
      is_pst_eligible: false,
      bundle_items: TANK_SWAP,
    },
  ])
}
