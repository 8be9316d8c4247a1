/*
 * Picks safety reminders by looking for table keys inside the names of trades. Matching is by
 * substring, so one trade can draw on several entries: "hvac/refrigeration" collects both `hvac`
 * and `refrig`. A trade that holds no key adds nothing.
 */
import { WF } from '../../core/namespace'

/**
 * Two entries share this constant, so a plumber and an excavator together yield identical strings,
 * which the final set folds into one.
 */
const AIR = 'Test the air before anybody enters a trench or pit, and again after every break.'

/** Reminders by a word in somebody's trade. */
const TRADE_PROMPTS: Record<string, string[]> = {
  electric: [
    'Prove that a circuit is dead with a meter before you touch it.',
    'Look over insulated gloves for cuts and pinholes before every use.',
    'Lock out and tag out every energised circuit you work on.',
  ],
  plumb: [
    AIR,
    'Check torch fittings for leaks with soapy water before you light them.',
    'Keep a fire extinguisher on site for all hot work.',
  ],
  gas: [
    'Check torch and regulator fittings for leaks before you open the gas.',
    'Switch on a calibrated gas detector before work starts, and keep it on you.',
    'Keep an extinguisher within reach during hot work.',
  ],
  hvac: [
    'Switch off the power and verify it before you open a panel.',
    'Handle refrigerant with gauges and recovery, in a ventilated space.',
    'Tie off on rooftop units before you leave the ladder.',
  ],
  refrig: [
    'Ventilate the room before you braze refrigerant lines.',
    'Wear eye protection whenever you work with refrigerant.',
    'Make sure the recovery machine works before you open a system.',
  ],
  excav: [AIR, 'Shore or slope the walls before anybody goes in.', 'Have a flagger spot mobile equipment near people.'],
}

/** What to remind the people at work of: what their industry says, then each trade's, every sentence once. */
export function promptsFor(trades: (string | null | undefined)[]): string[] {
  // Null and blank trades become empty arrays, which `flatMap` drops: `[' Plumber ', 'plumber',
  // null]` leaves only `plumber`.
  const words = [...new Set(trades.flatMap((trade) => trade?.trim().toLowerCase() || []))]
  const ofTrades = words.flatMap((trade) =>
    Object.entries(TRADE_PROMPTS).flatMap(([word, prompts]) => (trade.includes(word) ? prompts : [])),
  )
  // A set keeps the first place of a repeated sentence, so the industry's own prompts stay in
  // front.
  return [...new Set([...(WF._packPrompts?.() ?? []), ...ofTrades])]
}
