/*
 * Answers the controls of the steps about homeowners' jobs; the wizard spreads these responders
 * into its own. They change the answers and then draw the step again, except where the browser
 * already shows the change. The services of a trade must be in setup.services before its step is
 * drawn, or an error stands in their place.
 */
import { supa } from '../../core/client'
import { $ } from '../../core/page'
import { proposeCities } from './answers'
import { drawAgain, showStep } from './frame'
import { type Respond, type Setup, toggle } from './setup'

/** What homeowners' jobs the business takes. */
export const jobsWanted: Respond = {
  async yes(_id, setup) {
    const { answers } = setup
    answers.wantsJobs = true
    answers.jobCities = proposeCities(answers)
    // The filter drops a primary trade that was left empty.
    const trades = [answers.primary_trade, ...answers.otherTrades].filter(Boolean)
    for (const trade of trades) answers.jobTrades.add(trade)
    await Promise.all(trades.map((trade) => readServices(setup, trade)))
    showStep(setup, 5)
  },
  allServices(_id, setup, { dataset }) {
    for (const { id } of setup.services.get(dataset.value!) ?? []) setup.answers.jobServices.add(id)
    drawAgain(setup)
  },
  tickService: (_id, setup, box) => toggle(setup.answers.jobServices, box),
  async readAgain(_id, setup, { dataset }) {
    await readServices(setup, dataset.value!)
    drawAgain(setup)
  },
  dropJobTrade(_id, setup, { dataset }) {
    const { jobTrades, jobServices } = setup.answers
    jobTrades.delete(dataset.value!)
    // The ticks are bare ids, so those of the dropped trade are found through its list. Left
    // behind, they would still count in the summary.
    for (const { id } of setup.services.get(dataset.value!) ?? []) jobServices.delete(id)
    drawAgain(setup)
  },
  moreTrades(_id, setup) {
    setup.addsTrade = true
    drawAgain(setup)
    // The pressed button is gone after drawing, so drawAgain can't give the focus back.
    $('bs-search')!.focus()
  },
  async addJobTrade(_id, setup, { dataset }) {
    setup.answers.jobTrades.add(dataset.value!)
    await readServices(setup, dataset.value!)
    Object.assign(setup, { search: '', addsTrade: false })
    drawAgain(setup)
  },
  readTerms(_id, setup) {
    const body = $('bs-terms-body')!
    if (setup.answers.hasReadTerms) return void (body.hidden = !body.hidden)
    setup.answers.hasReadTerms = true
    drawAgain(setup)
  },
  acceptTerms(_id, { answers }, box) {
    answers.acceptsTerms = (box as HTMLInputElement).checked
  },
}

/** The platform's own kinds of work; those that businesses added for themselves are nobody else's. */
async function readServices({ services }: Setup, trade: string): Promise<void> {
  // Only a successful reading is kept, so "readAgain" really asks once more after a failure.
  if (services.has(trade)) return
  const { data } = await supa
    .from('trade_services')
    .select('id, label_en, label_fr')
    .eq('trade_key', trade)
    .eq('active', true)
    .is('client_id', null)
    .order('sort')
  if (data) services.set(trade, data)
}
