/*
 * Lists referred businesses that aren't active yet, with the partner who brought each of them. The
 * payouts page opens this view before its balances; read fetches the rows from a database
 * function, and draw fills the table and shows or hides the panel around it.
 */
import { supa } from '../../core/client'
import { fmtDate } from '../../core/format'
import { draw, html, mailAddress } from '../../core/html'
import { $ } from '../../core/page'
import { view } from '../../core/view'

interface Unactivated {
  client_name: string
  client_email: string | null
  affiliate_name: string | null
  affiliate_code: string
  referred_at: string | null
}

/** Businesses that partners brought and that don't pay yet. It shows only while there are some. */
export const unactivated = view<Unactivated[]>({
  id: 'refalert',
  ofRecord: true,
  async read() {
    const { data, error } = await supa.rpc('admin_unactivated_referrals')
    if (error) throw new Error(error.message)
    return data as unknown as Unactivated[]
  },
  draw(all, panel) {
    // An empty answer hides the panel but still draws, so that rows from an earlier load don't
    // remain in the list.
    panel.hidden = all.length === 0
    draw(
      $('refalert-list'),
      html`${all.map(
        (one) => html`<tr>
          <td class="ac-title long" data-no-tr><b>${one.client_name}</b><small>${mailAddress(one.client_email)}</small></td>
          <td data-label="Referred by" data-no-tr><span>${one.affiliate_name || one.affiliate_code}<small>${one.affiliate_code}</small></span></td>
          <td class="date" data-label="Since">${fmtDate(one.referred_at)}</td></tr>`,
      )}`,
    )
  },
  blank: (panel) => void (panel.hidden = true),
})
