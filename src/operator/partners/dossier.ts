/*
 * Opens what an applicant uploaded and lays out the whole application as a page to print. A
 * reference to an upload is either a web address, which is used as it stands, or a path in the
 * partner-uploads bucket, which needs a signed address first. The page's addresses are therefore
 * worked out before its markup is built.
 */
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/html'
import { openStored } from '../../core/stored-file'
import { webAddress } from '../../core/web-address'
import { openDossier } from '../dossier'
import type { Application } from './applications'

/**
 * In seconds, as createSignedUrl counts. Stored files linked from a page left open longer can no
 * longer be reached through it.
 */
const ONE_HOUR = 3600

/** Where an upload can be seen: some lie on the applicant's own website. Empty when it is missing. */
async function signed(reference: string | null): Promise<string> {
  if (!reference) return ''
  const elsewhere = webAddress(reference)
  if (elsewhere) return elsewhere
  // A failed signing leaves data null and ends as an empty string, just like a missing reference.
  const { data } = await supa.storage.from('partner-uploads').createSignedUrl(reference, ONE_HOUR)
  return data?.signedUrl ?? ''
}

/**
 * With noopener the applicant's website gets no hold on the operator's window.
 */
export async function openUpload(reference: string): Promise<void> {
  const elsewhere = webAddress(reference)
  if (elsewhere) window.open(elsewhere, '_blank', 'noopener')
  else await openStored('partner-uploads', reference, "Couldn't open the résumé — the file may be missing.")
}

/** Shows all that an applicant said of themselves, to print. */
export function showApplication(applicant: Application): Promise<void> {
  const title = `Partner application — ${applicant.full_name ?? ''}`
  const blocked = 'Please allow pop-ups to view/print the application.'
  // The addresses are fetched inside the callback, so openDossier is called without delay;
  // browsers tend to block a pop-up that comes long after the click.
  return openDossier({ title, width: 800, height: 940, blocked }, async () => {
    const [resume, photo] = await Promise.all([signed(applicant.resume_url), signed(applicant.photo_url)])
    return dossier(applicant, resume, photo)
  })
}

function dossier(applicant: Application, resume: string, photo: string): Markup {
  const { full_name, created_at, state, email, email_confirmed, country, address, place, postal_code, region } =
    applicant
  const { invited_by_code, background } = applicant
  // An empty value drops its whole line: without a country there is no Country row. Résumé and
  // Invited by bring their own fallback and so are always printed.
  const row = (label: string, value: unknown) => value && html`<tr><th>${label}</th><td>${value}</td></tr>`
  // The browser shows no picture from the applicant's own website: there the words lead to it.
  const portrait = html`<a href="${photo}" target="_blank" rel="noopener"><img class="photo" src="${photo}" alt="Open photo →"></a>`
  return html`<button type="button" class="print">Print</button>
${photo ? portrait : html`<div class="photo quiet">No photo<br>on file</div>`}
<h1 data-no-tr>${full_name}</h1>
<small>Partner application · applied ${fmtDate(created_at)} · status: ${state}</small>
<table>
${row('Email', email)}
${row('Email confirmed', email_confirmed ? 'Yes ✓' : 'No — awaiting confirmation')}
${row('Country', country)}
${row('Address', address)}
${row('City / region', place)}
${row('Postal code', postal_code)}
${row('Region they cover', region)}
${row('Résumé', resume ? html`<a href="${resume}" target="_blank" rel="noopener">Open résumé →</a>` : html`<span class="quiet">No résumé on file</span>`)}
${row('Invited by', invited_by_code || 'Direct application')}
</table>
${background && html`<h2>Background</h2><p class="text">${background}</p>`}`
}
