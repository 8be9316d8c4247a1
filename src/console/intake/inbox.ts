import { supa } from '../../core/client'
import { openDialog } from '../../core/dialog'
import { explain } from '../../core/failure'
import { draw, html } from '../../core/html'
import { showPortion } from '../../core/lists/portion'
import { publish } from '../../core/namespace'
import { $, setBadge } from '../../core/page'
import { pageAll } from '../../core/reading'
import { saveNew } from '../../core/save-new'
import { toast } from '../../core/toast'
import { whenShown } from '../../core/view'
import { openLeadAsJob } from '../leads/open-as-job'
import { twice } from '../reading'
import { copyLink, showLinks } from './links'
import { type QuoteRequest, requestRow } from './rows'

declare module '../../core/namespace' {
  interface Namespace {
    initQuoteRequests?: typeof initQuoteRequests
  }
}

declare global {
  interface Window {
    __reloadQuotes?: () => Promise<void>
  }
}

let business = ''
let requests: QuoteRequest[] = []

/** Shows what people asked a business for, and the links through which they do. */
export async function initQuoteRequests({ id }: { id: string }): Promise<void> {
  business = id
  window.__reloadQuotes = render
  wire()
  await Promise.all([showLinks(id), render()])
}

function wire(): void {
  const list = $('qr-list')!
  if (list.dataset.wired) return
  list.dataset.wired = '1'
  list.addEventListener('change', ({ target }) => {
    const request = requestAt(target)
    if (request && target instanceof HTMLSelectElement) changeStatus(request, target.value)
  })
  let busy = false
  list.addEventListener('click', async ({ target }) => {
    const act = ACTIONS[(target as Element).closest<HTMLElement>('[data-act]')?.dataset.act ?? '']
    const request = requestAt(target)
    if (!act || !request || busy) return
    busy = true
    await act(request).finally(() => (busy = false))
  })
  $('qr-links')!.addEventListener('click', ({ target }) => {
    const link = (target as Element).closest<HTMLElement>('[data-copy]')?.dataset.copy
    if (link) copyLink(link)
  })
}

function requestAt(target: EventTarget | null): QuoteRequest | undefined {
  const id = (target as Element).closest<HTMLElement>('[data-request]')?.dataset.request
  return requests.find((request) => request.id === id)
}

const ACTIONS: Record<string, (request: QuoteRequest) => Promise<unknown>> = {
  open: openAsJob,
  customer: addAsCustomer,
  delete: remove,
}

async function render(): Promise<void> {
  const list = $('qr-list')!
  try {
    requests = await readRequests()
  } catch {
    // What is known already stays.
    if (!requests.length) return draw(list, told('Your quote requests could not be loaded. Reload to try again.'))
  }
  setBadge('badge-quotes', requests.filter(({ status }) => status === 'new').length)
  const none = told('No quote requests yet. Share your link above to start receiving them.')
  draw(list, requests.length ? html`${requests.map(requestRow)}` : none)
  showPortion(list)
}

const told = (text: string) => html`<tr data-nohit><td colspan="6">${text}</td></tr>`

function readRequests(): Promise<QuoteRequest[]> {
  return pageAll((from, to) =>
    supa
      .from('quote_requests')
      .select('*')
      .eq('owner', business)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )
}

async function changeStatus({ id }: QuoteRequest, status: string): Promise<void> {
  await reached(supa.from('quote_requests').update({ status }).eq('id', id).select('id'))
  await render()
  document.querySelector<HTMLElement>(`[data-request="${id}"] select`)?.focus()
}

function openAsJob(request: QuoteRequest): Promise<unknown> {
  const { id, service, address, message, trade_key, trade_service_id, customer_name, email } = request
  return openLeadAsJob(
    {
      source: 'quote',
      id,
      name: service,
      address,
      text: message,
      trade_key,
      service_id: trade_service_id,
      customer: customer_name || email,
    },
    { me: business },
  )
}

async function addAsCustomer({ id }: QuoteRequest): Promise<void> {
  const { data: request, error: unread } = await twice(() =>
    supa.from('quote_requests').select('*').eq('id', id).maybeSingle(),
  )
  if (unread) return toast(`The customer wasn't added: ${explain(unread.message)}`)
  if (!request) return render()
  const { customer_name, email, phone, address } = request
  const name = customer_name || email || 'New customer'
  // A request has one customer, whose id it lends: pressed again, or by somebody else, they are there already.
  const { error } = await saveNew('customers', { id, owner: business, name, email, phone, address })
  if (error) return toast(`The customer wasn't added: ${explain(error.message)}`)
  await supa.from('quote_requests').update({ status: 'contacted' }).eq('id', id)
  toast('Added to your customers ✓ — now in the Customers list.')
  await render()
}

async function remove({ id }: QuoteRequest): Promise<void> {
  if (!(await openDialog({ title: 'Delete this quote request?', okText: 'Delete' }))) return
  await reached(supa.from('quote_requests').delete().eq('id', id).select('id'))
  await render()
}

/** Says so when a write changed nothing; the list then shows what is stored. */
async function reached(write: PromiseLike<{ data: unknown[] | null; error: { message: string } | null }>) {
  const { data, error } = await write
  if (error) toast(`Nothing was changed: ${explain(error.message)}`)
  else if (!data?.length) toast('Nothing was changed. You may only look here, or the request is gone.')
}

whenShown('qr-list', (id) => initQuoteRequests({ id }))
publish({ initQuoteRequests })
