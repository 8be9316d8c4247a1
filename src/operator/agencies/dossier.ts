/*
 * Opens a window with what a firm stated in its application and links to its papers. The content
 * is built in a callback given to openDossier: it signs the storage paths first, then sets the
 * links into the page. A paper without an address is listed as missing.
 */
import { supa } from '../../core/client'
import { html, type Markup } from '../../core/html'
import { openDossier } from '../dossier'
import type { Application } from './applications'

/**
 * Labels paired with columns of Application; as const keeps the column names literal, so that
 * firm[column] is typed as a path.
 */
const PAPERS = [
  ['Business registration', 'biz_doc_path'],
  ['Proof of business', 'proof_doc_path'],
  ['Owner ID', 'owner_id_path'],
  ['Owner photo (KYC)', 'owner_photo_path'],
] as const

/**
 * In seconds, as createSignedUrl expects. The last line of the dossier states the same time in
 * words, so change both together.
 */
const FIVE_MINUTES = 300

/** Shows all that a firm said of itself, with links to its papers. */
export function showApplication(firm: Application): Promise<void> {
  const blocked = 'Please allow pop-ups to view the application documents.'
  return openDossier({ title: firm.firm_name || 'Agency', width: 560, height: 700, blocked }, async () => {
    // The papers are signed side by side, yet Promise.all keeps them in the order of PAPERS.
    const papers = await Promise.all(PAPERS.map(async ([label, column]) => paper(label, await signed(firm[column]))))
    return dossier(firm, papers)
  })
}

async function signed(path: string | null): Promise<string | undefined> {
  if (!path) return undefined
  const { data } = await supa.storage.from('agency-docs').createSignedUrl(path, FIVE_MINUTES)
  return data?.signedUrl
}

function paper(label: string, address?: string): Markup {
  return address
    ? html`<li><a href="${address}" target="_blank" rel="noopener">${label} ↗</a></li>`
    : html`<li class="bad">${label}: missing</li>`
}

function dossier(firm: Application, papers: Markup[]): Markup {
  const { firm_name, contact_name, email, email_confirmed, phone, location, est_clients, website, message } = firm
  // Only http and https addresses become links. Something like example.com or a javascript:
  // address is shown as plain text.
  const isLink = /^https?:\/\//i.test(website ?? '')
  return html`<h1 data-no-tr>${firm_name || 'Agency'}</h1>
<p><b>Contact:</b> ${contact_name || '—'} &lt;${email}&gt; ${email_confirmed ? '✓' : html`<span class="bad">(email unconfirmed)</span>`}</p>
<p><b>Phone:</b> ${phone || '—'}</p>
<p><b>Location:</b> ${location || '—'}</p>
<p><b>Est. clients:</b> ${est_clients ?? '—'}</p>
<p><b>Website:</b> ${isLink ? html`<a href="${website}" target="_blank" rel="noopener">${website}</a>` : website || '—'}</p>
<p><b>Message:</b></p><p class="text" data-no-tr>${message || '—'}</p>
<h2>Verification documents</h2><ul>${papers}</ul>
<small>Document links expire in 5 minutes.</small>`
}
