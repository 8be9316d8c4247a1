import { actingFor, supa } from '../../core/client'
import { $ } from '../../core/page'
import { pause } from '../../core/pause'
import { fetchLaterAreas } from '../../shell/areas'
import { SKIPPED } from './first-questions'
import { type State, setUpBusiness } from './wizard'

/** The console comes to rest first. */
const PATIENCE = 1200

/** Leads an owner whose business lacks the basics through setting it up. The backend knows who that is. */
async function start(): Promise<void> {
  await fetchLaterAreas()
  await pause(PATIENCE)
  if ((await firstQuestionsAnswered()) === SKIPPED) return
  const { data } = await supa.auth.getSession()
  const me = data.session?.user.id
  if (!me || window.__bizSetup || !$('view-overview') || actingFor(window.location.search)) return
  const { data: state } = await supa.rpc('business_setup_state')
  const { eligible, needs_setup } = (state ?? {}) as Partial<State>
  if (eligible && needs_setup) await setUpBusiness(state as State, me)
}

/** What was just answered there isn't asked again, and whoever skipped them isn't asked for more today. */
async function firstQuestionsAnswered(): Promise<string | undefined> {
  const questions = $<HTMLDialogElement>('onb-overlay')
  if (questions) await new Promise((done) => questions.addEventListener('close', done))
  return questions?.returnValue
}

void start()
