/** Begins the address of a skill that comes with the app, in the market's folder of the name that follows. */
export const SKILL_MARKET_PROTOCOL = 'skill-market:'

/**
 * A request that a user can start the skill with.
 */
export interface SkillMarketplaceExample {
  /** Tells the examples of one skill apart; it is not shown. */
  title: string
  /**
   * Some end with a colon and a space, as in the query review, which leaves room for the text that
   * the request is about.
   */
  prompt: string
}

/** A skill that the market offers. */
export interface SkillMarketplaceItem {
  /**
   * What getSkillMarketplaceDefinition searches by. For the entries of this list it equals the
   * slug.
   */
  id: string
  slug: string
  name: string
  tagline: string
  description: string
  /**
   * A key, not an address, and not unique: several entries share one.
   */
  iconKey?: string
  heroImage?: string
  /**
   * For a skill that comes with the app this is no web address but the market protocol and the
   * slug.
   */
  sourceUrl: string
  websiteUrl?: string
  examples: SkillMarketplaceExample[]
  /**
   * Absent from the fixed definitions below, so whoever makes an item from a definition has to add
   * it.
   */
  installed: boolean
}

/**
 * What is known of a skill before anyone looks at what is installed.
 */
type SkillMarketplaceDefinition = Omit<SkillMarketplaceItem, 'installed'>

/**
 * Derives the id, the slug and the source address from one string so that they can't drift apart.
 * The type of the entry leaves these three out, which matters because the entry is spread last and
 * would otherwise override them.
 */
function shipped(
  slug: string,
  entry: Omit<SkillMarketplaceDefinition, 'id' | 'slug' | 'sourceUrl'>,
): SkillMarketplaceDefinition {
  // For "metric-report" the address becomes "skill-market:metric-report", so renaming a slug also
  // changes the id and the folder that the address points to.
  return { id: slug, slug, sourceUrl: SKILL_MARKET_PROTOCOL + slug, ...entry }
}

/** In the order in which they are shown. */
export const SKILL_MARKETPLACE_DEFINITIONS: readonly SkillMarketplaceDefinition[] = [
  shipped('metric-report', {
    name: 'Metric report',
    tagline: 'A number, its change and the cause, on one page',
    description:
      'Turns a metric such as revenue, sign-ups or errors into a short report: how much it is, how it changed, and which regions, products or customers caused the change. With charts, and with the queries behind them.',
    iconKey: 'ravolt-docs',
    examples: [
      { title: 'weekly', prompt: 'Report last week’s revenue and say what changed it' },
      { title: 'monthly', prompt: 'Compare the new customers of this month with the month before' },
    ],
  }),
  shipped('table-check', {
    name: 'Table check',
    tagline: 'Finds gaps, doubles and outliers before they reach a report',
    description:
      'Checks the data of a table with reading queries: doubled keys, empty values, impossible dates and amounts, references that lead nowhere, days without data. The worst findings come first, each with the query that shows its rows.',
    iconKey: 'ravolt-cli',
    examples: [
      { title: 'check', prompt: 'Check whether the orders table can be trusted' },
      { title: 'doubles', prompt: 'Find customers that were entered twice' },
    ],
  }),
  shipped('query-review', {
    name: 'Query review',
    tagline: 'Right first, then fast',
    description:
      'Reviews an SQL query: joins that multiply rows, conditions that drop too many, time spans that lose a day, and then what makes it slow. Gives back a mended query and says what each change does.',
    iconKey: 'ravolt-cli',
    examples: [
      { title: 'review', prompt: 'Review this query before it goes into our report: ' },
      { title: 'slow', prompt: 'Find out why this query is slow: ' },
    ],
  }),
  shipped('data-dictionary', {
    name: 'Data dictionary',
    tagline: 'Explains a schema to those who are new to it',
    description:
      'Writes down what the tables and columns of a schema mean, how tables belong together, and which traps wait there. With a diagram, and with queries to start from.',
    iconKey: 'ravolt-docs',
    examples: [
      { title: 'schema', prompt: 'Write a data dictionary of the sales schema' },
      { title: 'table', prompt: 'Explain the columns of the orders table' },
    ],
  }),
]

/**
 * Gives undefined for an unknown id. The comparison is exact, so case and spaces count.
 */
export function getSkillMarketplaceDefinition(id: string): SkillMarketplaceDefinition | undefined {
  return SKILL_MARKETPLACE_DEFINITIONS.find((definition) => definition.id === id)
}
