/*
 * Seeds the firm's supply side from small text tables: suppliers, materials, stock, purchase
 * orders, deliveries and the people who handle them. Each table row is mapped to a database row,
 * and rows find each other through `idOf` on a prefix and a name, so a name has to be spelled
 * alike wherever it stands. Stock levels, material totals and opening counts all derive from the
 * same place columns, which keeps them in step with the movements. Jobs, customers and items are
 * only referred to here, not created.
 */
import type { Connection } from '../database'
import { insert, table } from './insert'
import { jobNamed } from './jobs'
import { ago, at, cents, day, firm, idOf, nameOf } from './world'

/**
 * The headings are also the database columns, because `warehouse` spreads these rows straight into
 * the insert. The name feeds the id, so a renamed supplier must be renamed in `MATERIALS` and
 * `ORDERS` too.
 */
const SUPPLIERS = table(`
  name                        | email                           | phone          | account_number
  Chinook Pipe & Supply       | orders@chinookpipe.example      | (403) 555-0181 | 40-1182
  Bowline Heating Wholesale   | desk@bowlineheating.example     | (403) 555-0182 | BE2207
  Northern Hydronics          | sales@northernhydronics.example | (780) 555-0183 | 9917
`)

/** The warehouse and the vans hold what stands in their columns; `low` is where it is time to reorder. */
const MATERIALS = table(`
  name                          | unit | category | barcode      | cost  | shop | van1 | van2 | low | supplier                  | sold
  PEX pipe, 1/2 in              | ft   | Piping   | 062700010017 | 0.92  | 1400 | 200  | 100  | 600 | Chinook Pipe & Supply     | PEX
  PEX elbow, 1/2 in             | ea   | Fittings | 062700010024 | 1.35  | 210  | 40   | 35   | 120 | Chinook Pipe & Supply     |
  PEX tee, 1/2 in               | ea   | Fittings | 062700010031 | 2.1   | 44   | 12   | 18   | 90  | Chinook Pipe & Supply     |
  Copper pipe type L, 3/4 in    | ft   | Piping   | 062700010048 | 5.1   | 260  | 24   | 36   | 100 | Chinook Pipe & Supply     | CU
  Copper elbow, 3/4 in          | ea   | Fittings | 062700010055 | 2.85  | 95   | 20   | 22   | 60  | Chinook Pipe & Supply     |
  Black iron pipe, 1 in         | ft   | Piping   | 062700010062 | 8.4   | 84   |      | 21   | 100 | Chinook Pipe & Supply     | GAS
  ABS pipe, 3 in                | ft   | Drains   | 062700010079 | 3.2   | 240  |      |      | 80  | Chinook Pipe & Supply     |
  Ball valve, 1/2 in            | ea   | Valves   | 062700010086 | 9.6   | 62   | 14   | 11   | 40  | Chinook Pipe & Supply     |
  Gas valve, 3/4 in             | ea   | Valves   | 062700010093 | 18.4  | 19   | 2    | 6    | 12  | Bowline Heating Wholesale |
  Pressure reducing valve       | ea   | Valves   | 062700010109 | 98    | 7    | 1    | 1    | 4   | Chinook Pipe & Supply     | PRV
  Hot water tank, 40 gal        | ea   | Heating  | 062700010116 | 780   | 2    |      |      | 3   | Bowline Heating Wholesale | WH40
  Hot water tank, 50 gal        | ea   | Heating  | 062700010123 | 1240  | 4    |      |      | 2   | Bowline Heating Wholesale | WH50
  Expansion tank                | ea   | Heating  | 062700010130 | 54    | 9    | 1    | 1    | 6   | Northern Hydronics        |
  Circulating pump              | ea   | Heating  | 062700010147 | 228   | 3    |      | 1    | 2   | Northern Hydronics        | PUMP
  Thermocouple, 24 in           | ea   | Heating  | 062700010154 | 11.5  | 14   | 3    | 5    | 8   | Bowline Heating Wholesale |
  Sump pump                     | ea   | Drains   | 062700010161 | 270   | 3    | 1    |      | 2   | Chinook Pipe & Supply     | SUMP
  Wax ring                      | ea   | Fixtures | 062700010178 | 3.9   | 26   | 6    | 4    | 12  | Chinook Pipe & Supply     |
  Supply line, 20 in            | ea   | Fixtures | 062700010185 | 7.2   | 38   | 9    | 7    | 20  | Chinook Pipe & Supply     |
  Solder, lead-free             | lb   | Supplies | 062700010192 | 31    | 3    | 1    | 1    | 6   | Chinook Pipe & Supply     |
`)

/**
 * The keys are column headings in `MATERIALS` and the places in `MOVES`, and they go into the
 * location ids; the values are only what is shown. Another van needs a key here and a column
 * there.
 */
const PLACES = { shop: 'Main warehouse', van1: 'Van 1', van2: 'Van 2' }

/** What moved lately, with how many; the shelves were counted before. */
const MOVES = table(`
  days | kind     | material                   | count | from | to   | by   | job
  40   | receive  | PEX pipe, 1/2 in           | 1000  | shop |      | ravi |
  33   | issue    | PEX pipe, 1/2 in           | -420  | shop |      | lead | Kensington Row townhouses
  21   | receive  | Hot water tank, 50 gal     | 3     | shop |      | ravi |
  17   | issue    | Hot water tank, 50 gal     | -1    | shop |      | marc |
  12   | transfer | Ball valve, 1/2 in         | -10   | shop | van1 | lead |
  9    | issue    | PEX tee, 1/2 in            | -38   | shop |      | crew | Altadore infill
  6    | return   | Copper pipe type L, 3/4 in | 12    | shop |      | marc | Brewery boiler room
  5    | transfer | Thermocouple, 24 in        | -4    | shop | van2 | lena |
  4    | issue    | Hot water tank, 40 gal     | -1    | shop |      | marc |
  2    | issue    | Black iron pipe, 1 in      | -42   | shop |      | marc | Brewery boiler room
  1    | issue    | Wax ring                   | -1    | van1 |      | crew |
`)

/** Lines are "material×count", with "→job" where they go straight to the site. */
const ORDERS = table(`
  no  | days | supplier                  | status         | by     | job                       | lines
  84  | 41   | Chinook Pipe & Supply     | received       | office |                           | PEX pipe, 1/2 in×1000
  85  | 24   | Bowline Heating Wholesale | received       | office |                           | Hot water tank, 50 gal×3
  86  | 8    | Northern Hydronics        | partial        | office |                           | Circulating pump×4; Expansion tank×6
  87  | 3    | Chinook Pipe & Supply     | ordered        | office | Kensington Row townhouses | ABS pipe, 3 in×120→job; PEX tee, 1/2 in×100
  88  | 1    | Bowline Heating Wholesale | draft          | office |                           | Hot water tank, 40 gal×4
      | 0    | Chinook Pipe & Supply     | pending_office | crew   | Kensington Row townhouses | Wax ring×6; Supply line, 20 in×12
      | 2    | Chinook Pipe & Supply     | pending_office | lead   | Altadore infill           | PEX pipe, 1/2 in×300
`)

/**
 * A row names either a job or a customer, which decides `dest_type`. The items are written like
 * the lines of `ORDERS`.
 */
const DELIVERIES = table(`
  ref    | days | status           | driver | job                       | customer        | proof     | items
  D-0031 | 0    | picking          | crew   | Kensington Row townhouses |                 | photo     | PEX elbow, 1/2 in×40; Ball valve, 1/2 in×12
  D-0030 | 0    | out_for_delivery | ravi   |                           | Heather Strand  | signature | ABS pipe, 3 in×10
  D-0029 | 4    | delivered        | crew   | Altadore infill           |                 | none      | Copper elbow, 3/4 in×24
  D-0028 | 9    | failed           | ravi   |                           | Ian McCrae      | signature | Sump pump×1
`)

/**
 * Rows go in after the rows whose ids they carry: suppliers before materials, locations before
 * stock, orders before their lines, roster before shifts and deliveries. Keep that order when
 * adding a table.
 */
export async function warehouse(connection: Connection): Promise<void> {
  await insert(
    connection,
    'suppliers',
    SUPPLIERS.map((supplier) => ({ ...supplier, id: idOf(`supplier ${supplier.name}`), employer: firm })),
  )
  await insert(connection, 'materials', MATERIALS.map(material))
  // Ties the firm's items to the materials they sell, by sku: the item `PEX` gets the half-inch
  // pipe. It touches only items that already exist, so they have to be seeded first. A material
  // without a sku matches none, since null equals nothing in SQL.
  await connection.query(
    `update items set material_id = m.id::uuid, track_inventory = true
     from jsonb_to_recordset($1) m (id text, sku text) where owner = $2 and items.sku = m.sku`,
    [JSON.stringify(MATERIALS.map(({ name, sold }) => ({ id: idOf(`material ${name}`), sku: sold }))), firm],
  )
  // Only the shop gets coordinates; for a van the condition is false, and spreading false adds no
  // keys.
  await insert(
    connection,
    'stock_locations',
    Object.entries(PLACES).map(([place, name]) => ({
      id: idOf(`place ${place}`),
      employer: firm,
      name,
      kind: place === 'shop' ? 'warehouse' : 'vehicle',
      ...(place === 'shop' && { lat: 51.0161, lng: -114.0508 }),
    })),
  )
  await insert(
    connection,
    'stock_levels',
    shelves().map(({ name, place, on_hand }) => ({ ...shelf(name, place), on_hand })),
  )
  // For each shelf the opening count and the movements add up to the `on_hand` that went into
  // `stock_levels`, a transfer counting at both of its ends.
  await insert(connection, 'stock_movements', [...shelves().map(count), ...MOVES.map(movement)])
  await insert(connection, 'purchase_orders', ORDERS.map(order))
  // Orders without a number are still requests: they get no line rows and keep their items only
  // inside the order itself.
  await insert(connection, 'purchase_order_lines', ORDERS.filter(({ no }) => no).flatMap(orderLines))
  await insert(connection, 'warehouse_staff', [roster('crew', 'driver', 29.5), roster('ravi', 'picker', 38.5)])
  await insert(connection, 'warehouse_shifts', [
    { ...shift, clock_in: at(-9, 16, 30), clock_out: at(-9, 18) },
    { ...shift, clock_in: at(-4, 16, 30), clock_out: at(-4, 17, 45) },
  ])
  await insert(connection, 'deliveries', DELIVERIES.map(delivery))
  await insert(connection, 'delivery_items', DELIVERIES.flatMap(deliveryItems))
  await insert(connection, 'cost_requests', costRequests)
  // The first barcode is that of the wax ring; the second belongs to no material above, hence the
  // failed match.
  await insert(connection, 'scan_log', [
    { employer: firm, barcode: '062700010178', matched: true, scanned_by: idOf('crew'), created_at: at(-1, 10, 12) },
    { employer: firm, barcode: '775599000112', matched: false, scanned_by: idOf('crew'), created_at: at(-1, 10, 13) },
  ])
}

/**
 * Throws on an unknown name. Without that, a typing slip in `MOVES`, `ORDERS` or `DELIVERIES`
 * would go unnoticed here, as `idOf` makes an id out of any text.
 */
const costOf = (name: string) => {
  const found = MATERIALS.find((one) => one.name === name)
  if (!found) throw new Error(`The demo stocks no "${name}".`)
  return Number(found.cost)
}

/**
 * `places` also catches `sold`, so the sum walks the keys of `PLACES` rather than its own. PEX
 * tees come to 44 + 12 + 18 = 74, under their reorder level of 90; a blank cell counts as 0.
 */
const material = ({ name, unit, category, barcode, cost, low, supplier, ...places }: (typeof MATERIALS)[number]) => ({
  id: idOf(`material ${name}`),
  employer: firm,
  name,
  unit,
  category,
  barcode,
  avg_cost: cost,
  reorder_level: low,
  preferred_supplier_id: idOf(`supplier ${supplier}`),
  qty_on_hand: Object.keys(PLACES).reduce((sum, place) => sum + Number(places[place] ?? 0), 0),
})

/**
 * One entry for each filled cell, so ABS pipe has a shelf in the shop and none in the vans. A
 * place that `MOVES` takes from or brings to needs a filled cell here, or it gets no opening count
 * and its history does not add up.
 */
const shelves = () =>
  MATERIALS.flatMap(({ name, ...places }) =>
    Object.keys(PLACES)
      .filter((place) => places[place])
      .map((place) => ({ name: name!, place, on_hand: Number(places[place]) })),
  )

/**
 * The key that levels, opening counts and movements share.
 */
const shelf = (name: string, place: string) => ({
  employer: firm,
  material_id: idOf(`material ${name}`),
  location_id: idOf(`place ${place}`),
})

/** The count before the first movement, so that history and shelves agree. */
function count({ name, place, on_hand }: ReturnType<typeof shelves>[number]) {
  // Counts are signed as seen from `from`, so the receiving place takes the opposite sign. Ten
  // ball valves went from the shop to Van 1: `moved` is -10 in the shop and 10 in the van, and the
  // opening counts are 62 + 10 = 72 and 14 - 10 = 4.
  const moved = MOVES.filter(({ material }) => material === name).reduce(
    (sum, { count, from, to }) => sum + (from === place ? Number(count) : 0) - (to === place ? Number(count) : 0),
    0,
  )
  // Sixty days back lies before the oldest movement, at 40 days; an older move would need an
  // earlier count.
  return {
    ...shelf(name, place),
    kind: 'adjust',
    delta: on_hand - moved,
    note: 'Yearly count',
    created_by: idOf('office'),
    created_at: at(-60, 17),
  }
}

/**
 * A transfer is a single row, booked on the shelf it leaves, with the other end in
 * `to_location_id`. The issue to Altadore infill nine days ago was reviewed eight days ago at
 * 9:00; the ones to the boiler room are too recent.
 */
const movement = ({ days, kind, material, count, from, to, by, job }: (typeof MOVES)[number]) => ({
  ...shelf(material!, from!),
  kind,
  delta: count,
  unit_cost: costOf(material!),
  to_location_id: to && idOf(`place ${to}`),
  job_id: job && jobNamed(job),
  created_by: idOf(by!),
  created_at: at(-Number(days), 16, 20),
  // The office looks through what went to the jobs; the latest still waits.
  ...(job && Number(days) > 7 && { reviewed_at: at(1 - Number(days), 9), reviewed_by: idOf('office') }),
})

/**
 * Splits on a semicolon and a space, as material names contain commas.
 */
const linesOf = (lines: string) =>
  lines.split('; ').map((line) => {
    // `ABS pipe, 3 in×120→job` gives the name `ABS pipe, 3 in`, the quantity 120 and a set
    // `direct`. Quantities are whole numbers; a line of another shape yields null, and taking it
    // apart throws.
    const [, name, qty, direct] = line.match(/^(.*)×(\d+)(→job)?$/)!
    return { name: name!, qty: Number(qty), cost: costOf(name!), direct: direct !== undefined }
  })

/**
 * `order` and `orderLines` both come here, so lines find their order. Without a number the person
 * and the age stand in, as in `order crew 0`; two such requests by one person on one day would
 * share an id.
 */
const orderId = ({ no, by, days }: (typeof ORDERS)[number]) => idOf(`order ${no ?? `${by} ${days}`}`)

/**
 * A numbered order carries prices: number 87 comes to 120 × 3.2 + 100 × 2.1 = 594. A request has
 * null costs, an amount of 0 and a description instead, such as `6 ea × Wax ring; 12 ea × Supply
 * line, 20 in`.
 */
function order(row: (typeof ORDERS)[number]) {
  const { no, days: age, supplier, status, by, job, lines } = row
  // Made a number first, because the strict comparison with 0 below would fail on text.
  const days = Number(age)
  const items = linesOf(lines!)
  // A draft has a number and prices but is not in this list, so it gets no order or decision time.
  const ordered = ['ordered', 'partial', 'received'].includes(status!)
  // Today's request is dated by `ago`, since 11:30 may still lie ahead. Goods arrive three days
  // after the order, so a received order has to be more than three days old, or its arrival could
  // fall in the future.
  return {
    id: orderId(row),
    employer: firm,
    po_number: no && `PO-${no.padStart(6, '0')}`,
    supplier_id: supplier && idOf(`supplier ${supplier}`),
    vendor: supplier,
    status,
    job_id: job && jobNamed(job),
    items: items.map(({ name, qty, cost, direct }) => ({
      name,
      qty,
      unit: MATERIALS.find((one) => one.name === name)!.unit,
      cost: no ? cost : null,
      material_id: idOf(`material ${name}`),
      fulfilment: direct ? 'direct' : 'stock',
    })),
    amount: no ? cents(items.reduce((sum, { qty, cost }) => sum + qty * cost, 0)) : 0,
    description: no
      ? undefined
      : items.map(({ name, qty }) => `${qty} ${MATERIALS.find((one) => one.name === name)!.unit} × ${name}`).join('; '),
    expected_date: no && day(5 - days),
    created_by: idOf(by!),
    created_at: days === 0 ? ago(1.2) : at(-days, 11, 30),
    ...(ordered && { ordered_at: at(-days, 11, 45), decided_by_name: 'Priya Nair', decided_at: at(-days, 11, 45) }),
    ...(status === 'received' && { received_at: at(3 - days, 10, 20) }),
  }
}

function orderLines(row: (typeof ORDERS)[number]) {
  // A partial order has its first line in full and nothing of the rest: of number 86 the 4 pumps
  // came, the 6 expansion tanks did not. Each line is dated a minute after the one before, which
  // keeps them in order by time as well.
  return linesOf(row.lines!).map(({ name, qty, cost, direct }, index) => ({
    po_id: orderId(row),
    employer: firm,
    item_no: index + 1,
    material_id: idOf(`material ${name}`),
    name,
    unit: MATERIALS.find((one) => one.name === name)!.unit,
    qty,
    unit_cost: cost,
    qty_received: row.status === 'received' || (row.status === 'partial' && index === 0) ? qty : 0,
    fulfilment: direct ? 'direct' : 'stock',
    created_at: at(-Number(row.days), 11, 30 + index),
  }))
}

/**
 * The roster entry has an id of its own, apart from the person's. Shifts and deliveries point to
 * the entry, so anyone named as a driver in `DELIVERIES` needs one.
 */
const roster = (person: string, role: string, pay_rate: number) => ({
  id: idOf(`roster ${person}`),
  employer: firm,
  user_id: idOf(person),
  name: nameOf(person),
  role,
  location_id: idOf('place shop'),
  pay_rate,
})

/**
 * What both of Ravi's shifts share; `warehouse` adds the hours.
 */
const shift = {
  employer: firm,
  staff_id: idOf('roster ravi'),
  person_id: idOf('ravi'),
  location_id: idOf('place shop'),
}

function delivery({ ref, days, status, driver, job, customer, proof }: (typeof DELIVERIES)[number]) {
  const offset = -Number(days)
  // Finished runs get clock times on their day. Those under way are dated back from now, created
  // three hours ago and sent out half an hour ago, so they look current at whatever hour the seed
  // runs.
  const over = ['delivered', 'failed'].includes(status!)
  // The customer's id is built from the name without a check, so the name must match a seeded
  // customer to the letter.
  return {
    id: idOf(`delivery ${ref}`),
    employer: firm,
    ref,
    status,
    dest_type: job ? 'jobsite' : 'customer',
    job_id: job && jobNamed(job),
    customer_id: customer && idOf(`customer ${customer}`),
    customer_name: customer,
    source_location_id: idOf('place shop'),
    driver_staff_id: idOf(`roster ${driver}`),
    proof_required: proof,
    created_at: over ? at(offset, 7, 10) : ago(3),
    ...(status === 'out_for_delivery' && { dispatched_at: ago(0.5) }),
    ...(over && { dispatched_at: at(offset, 8), delivered_at: at(offset, 9, 15) }),
    ...(status === 'failed' && { failed_reason: 'Nobody home, dog in the yard' }),
  }
}

/**
 * A delivery being picked has its first line done and the others at 0: for D-0031 the 40 elbows
 * are picked, the 12 valves are not. In any other status everything is picked and packed.
 */
const deliveryItems = ({ ref, status, items }: (typeof DELIVERIES)[number]) =>
  linesOf(items!).map(({ name, qty }, index) => ({
    delivery_id: idOf(`delivery ${ref}`),
    material_id: idOf(`material ${name}`),
    line_no: index + 1,
    qty,
    picked_qty: status === 'picking' && index > 0 ? 0 : qty,
    packed: status !== 'picking',
  }))

/**
 * Built when the module loads, not when `warehouse` runs, so `jobNamed` must work by then and the
 * dates count from that moment. The compactor, six days old, was approved five days ago at 9:00;
 * the younger request has no decision.
 */
const costRequests = [
  { job: 'Brewery boiler room', vendor: 'Haysboro Hardware', amount: 64.2, note: 'Strut and anchors', days: 1 },
  { job: 'Bridgeland fourplex', vendor: 'Foothills Equipment Rental', amount: 210, note: 'Plate compactor', days: 6 },
].map(({ job, days, ...request }) => ({
  ...request,
  id: idOf(`cost request ${request.vendor}`),
  employer: firm,
  job_id: jobNamed(job),
  created_at: at(-days, 17, 10),
  ...(days > 3 && { status: 'approved', decided_by: idOf('office'), decided_at: at(1 - days, 9) }),
}))
