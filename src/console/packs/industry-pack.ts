/** What the console knows of a trade. A missing field means that the trade adds nothing of that kind. */
export interface IndustryPack {
  name: string
  /** The sign before the name. */
  emoji: string
  /** Views that don't fit the trade. */
  hide?: string[]
  /** What forms offer: job roles, and kinds of visits. */
  presets?: { roles?: string[]; services?: string[] }
  expenseCats?: string[]
  invoiceItems?: string[]
  /** What printed documents and their parts are called. */
  docs?: { labels: Record<string, string> }
  /** The trade's words for those of the pages. Each form of a word is an entry of its own. */
  terms: Record<string, string>
  /** The risks that the crew ticks off before a shift. */
  hazards?: Record<string, string>
  incidentPlaceholder?: string
  /** Reminders for a safety briefing. */
  prompts?: string[]
}
