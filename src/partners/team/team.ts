/*
 * Draws a partner's recruits as a table with four figures above it, both worked out from the one
 * list handed in. The check status of a recruit is turned into a pill through CHECKS.
 */
import { money } from '../../core/format'
import { draw, html } from '../../core/html'
import { $ } from '../../core/page'
import type { Recruit } from '../dashboard'
import { noRows } from '../texts'

const CHECKS: Record<string, [style: string, text: string]> = {
  verified: ['paid', 'Verified'],
  submitted: ['sent', 'Under review'],
  rejected: ['overdue', 'Rejected'],
}

export function drawTeam(team?: Recruit[]): void {
  // No list means that reading it failed. The figures above then stay as they are, while an empty
  // list sets them to zero.
  if (!team) {
    draw($('team'), noRows(7, 'Your team couldn’t be read.'))
    return
  }
  $('tm-total')!.textContent = String(team.length)
  $('tm-active')!.textContent = String(team.filter(({ active }) => active).length)
  $('tm-producing')!.textContent = String(team.filter(({ producing }) => producing).length)
  // Number() keeps this a sum even if an amount comes as text: 0 + '12.50' would join to '012.50'.
  $('tm-earned')!.textContent = money(team.reduce((sum, { earned_month }) => sum + Number(earned_month), 0))
  const empty = "You haven't recruited anyone yet. Anyone you refer who becomes a partner shows up here."
  draw($('team'), team.length ? html`${team.map(row)}` : noRows(7, empty))
}

function row(recruit: Recruit) {
  // A missing status, or one that CHECKS doesn't know, reads as Pending.
  const [style, text] = CHECKS[recruit.kyc_status ?? ''] ?? ['unpaid', 'Pending']
  return html`<tr${!recruit.active && html` class="past"`}>
    <td><b data-no-tr>${recruit.code}</b>${!recruit.active && ' (inactive)'}</td>
    <td>L${recruit.level}</td>
    <td class="date">${recruit.joined}</td>
    <td><span class="pill ${style}">${text}</span></td>
    <td class="num">${recruit.active_clients}</td>
    <td class="num">${money(recruit.earned_month)}</td>
    <td class="num">${money(recruit.earned_lifetime)}</td>
  </tr>`
}
