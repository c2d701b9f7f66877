/** In the order in which a hint is asked for by its number. */
export const HINT_TEMPLATE_KEYS = [
  'hints.summarizeGmail',
  'hints.screenshotToWebsite',
  'hints.pullIssuesLinear',
  'hints.transcribeVoiceMemo',
  'hints.analyzeSpreadsheet',
  'hints.reviewGitHubPRs',
  'hints.parseInvoicePDF',
  'hints.researchExa',
  'hints.refactorCode',
  'hints.syncCalendar',
  'hints.meetingNotesToTickets',
  'hints.queryDatabase',
  'hints.fetchFigmaDesigns',
  'hints.combineSlackThreads',
  'hints.runSkillAnalyze',
] as const

type EntityType = 'source' | 'file' | 'folder' | 'skill'

export type HintSegment =
  | { type: 'text'; content: string }
  | { type: 'entity'; entityType: EntityType; label: string; provider?: string }

const TOKEN = /\{(source|file|folder|skill)(?::([^}]+))?\}/g

export interface ParsedHint {
  id: string
  segments: HintSegment[]
}

export const getHintCount = (): number => HINT_TEMPLATE_KEYS.length

/** The key of a hint's text. After the last one it begins again. */
export const getHintTemplate = (index: number): string =>
  HINT_TEMPLATE_KEYS[index % HINT_TEMPLATE_KEYS.length]!

/** All hints, in the language of `t`. */
export const parseAllHints = (t: (key: string) => string): ParsedHint[] =>
  HINT_TEMPLATE_KEYS.map((key, index) => parseHintTemplate(t(key), `hint-${index}`))

/** Texts name the things that they involve as `{source:Gmail}` or just `{folder}`. */
export function parseHintTemplate(template: string, id: string): ParsedHint {
  const segments: HintSegment[] = []
  let end = 0
  const addText = (until: number) => {
    if (until > end) segments.push({ type: 'text', content: template.slice(end, until) })
  }
  for (const match of template.matchAll(TOKEN)) {
    const [token, kind, label] = match
    const entityType = kind as EntityType
    addText(match.index)
    end = match.index + token.length
    const provider = entityType === 'source' && label ? { provider: label.toLowerCase() } : {}
    segments.push({ type: 'entity', entityType, label: label ?? entityType, ...provider })
  }
  addText(template.length)
  return { id, segments }
}
