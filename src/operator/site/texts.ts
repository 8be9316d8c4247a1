/**
 * Describes the texts of the website in groups, one group after another, as tuples of key, label
 * and an optional mark for long ones. Most groups are written out by hand, while the industry
 * group is computed from a small map when the module loads. The result is plain data.
 */
export interface Group {
  heading: string
  texts: [key: string, label: string, isLong?: boolean][]
}

/**
 * Each key becomes the prefix of two text keys, and each value the start of their labels: `gc`
 * gives `gc_title` with “General contractor — headline” and `gc_lead` with “General contractor —
 * subheading”, the second marked long. Renaming a key here therefore renames both of its text
 * keys.
 */
const INDUSTRIES = {
  gc: 'General contractor',
  plumbing: 'Plumbing / trades',
  mechanical: 'Mechanical & HVAC',
  cleaning: 'Cleaning',
  homecare: 'Home care',
  landscaping: 'Landscaping',
  delivery: 'Delivery / logistics',
  security: 'Security & patrol',
}

/** The texts of the website, as its pages follow each other. */
export const GROUPS: Group[] = [
  {
    heading: 'Homepage',
    texts: [
      ['hero_eyebrow', 'Homepage — eyebrow (small line above the headline)'],
      ['hero_lead', 'Homepage — hero subheading', true],
      ['founder_quote', 'Founder quote', true],
      ['founder_name', 'Founder name'],
    ],
  },
  {
    heading: 'Announcement bar',
    texts: [
      ['announce_text', 'Announcement bar — message', true],
      ['announce_cta', 'Announcement bar — button label'],
    ],
  },
  {
    heading: 'Pricing page',
    texts: [
      ['pricing_title', 'Pricing — headline'],
      ['pricing_lead', 'Pricing — subheading', true],
    ],
  },
  {
    heading: 'Industry pages',
    texts: Object.entries(INDUSTRIES).flatMap(([key, name]): Group['texts'] => [
      [`${key}_title`, `${name} — headline`],
      [`${key}_lead`, `${name} — subheading`, true],
    ]),
  },
  { heading: 'Footer — every page', texts: [['footer_tagline', 'Footer tagline (shown on every page)', true]] },
]
