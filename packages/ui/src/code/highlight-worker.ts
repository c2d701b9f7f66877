// Compiling a grammar takes up to half a second, in which a page could not even be typed in.
import { createHighlighterCore, type HighlighterCore } from 'shiki/core'
import { createOnigurumaEngine } from 'shiki/engine/oniguruma'
import { bundledLanguages } from 'shiki/langs'
import { bundledThemes } from 'shiki/themes'
import type { GrammarState, ThemedToken } from 'shiki/types'
import type { CodeToken } from './code-chunks'

/** The chunks of a job's text from `start` on; null ends the job. */
export interface HighlightRequest {
  job: number
  language: string
  theme: string
  start: number
  texts: string[] | null
}

export interface HighlightReply {
  job: number
  index: number
  text: string
  lines: CodeToken[][]
}

interface Job {
  texts: string[]
  /** The grammar's state after each coloured chunk. */
  ends: GrammarState[]
  running: boolean
}

/** Longer lines are data rather than code. */
const MAX_LINE_LENGTH = 5000

const languages: Record<string, (typeof bundledLanguages)['sql'] | undefined> = bundledLanguages
const themes: Record<string, (typeof bundledThemes)['nord'] | undefined> = bundledThemes

const starting = createHighlighterCore({ engine: createOnigurumaEngine(import('shiki/wasm')) })
const jobs = new Map<number, Job>()

self.onmessage = ({ data }: MessageEvent<HighlightRequest>) => {
  if (!data.texts) {
    jobs.delete(data.job)
    return
  }
  const job = jobs.get(data.job) ?? { texts: [], ends: [], running: false }
  jobs.set(data.job, job)
  job.texts.splice(data.start, Infinity, ...data.texts)
  job.ends.length = Math.min(job.ends.length, data.start)
  run(data, job).catch((error: unknown) => console.warn(`No highlighting for ${data.language}:`, error))
}

/** Those of a kind of SQL, such as PostgreSQL or MySQL, are coloured as SQL. */
function nameGrammar(language: string): string {
  const name = language.toLowerCase()
  return !(name in languages) && /sql|postgres/.test(name) ? 'sql' : name
}

async function run({ job: id, language, theme }: HighlightRequest, job: Job) {
  const lang = nameGrammar(language)
  const grammar = languages[lang]
  if (job.running || !grammar) return
  job.running = true
  try {
    const highlighter = await starting
    const themeName = theme in themes ? theme : 'github-light'
    await highlighter.loadLanguage(grammar)
    await highlighter.loadTheme(themes[themeName]!)
    while (jobs.has(id) && job.ends.length < job.texts.length) {
      const index = job.ends.length
      const text = job.texts[index]!
      const { lines, end } = colorChunk(highlighter, text, lang, themeName, job.ends.at(-1))
      job.ends.push(end)
      self.postMessage({ job: id, index, text, lines } satisfies HighlightReply)
      // Lets newer texts in, which may make the rest of this one needless.
      await new Promise((resolve) => setTimeout(resolve))
    }
  } finally {
    job.running = false
  }
}

function colorChunk(
  highlighter: HighlighterCore,
  text: string,
  lang: string,
  theme: string,
  grammarState: GrammarState | undefined,
) {
  const tokens = highlighter.codeToTokensBase(text.replace(/\n$/, ''), {
    lang,
    theme,
    grammarState,
    tokenizeMaxLineLength: MAX_LINE_LENGTH,
    // The first line pays for compiling the grammar.
    tokenizeTimeLimit: 5000,
  })
  const textColor = highlighter.getTheme(theme).fg.toLowerCase()
  const lines = tokens.map((line) => joinTokens(line, textColor))
  lines.forEach((line, index) => {
    if (index < lines.length - 1 || text.endsWith('\n')) line.push({ text: '\n' })
  })
  return { lines, end: highlighter.getLastGrammarState(tokens)! }
}

/** Neighbours of one look become one token, which spares the page many elements. Plain text takes the page's colour. */
function joinTokens(tokens: ThemedToken[], textColor: string): CodeToken[] {
  const line: CodeToken[] = []
  for (const { content, color, fontStyle } of tokens) {
    const style = Math.max(fontStyle ?? 0, 0)
    const next: CodeToken = { text: content }
    if (color && color.toLowerCase() !== textColor) next.color = color
    if (style & 1) next.italic = true
    if (style & 2) next.bold = true
    const last = line.at(-1)
    const same = last?.color === next.color && last?.italic === next.italic && last?.bold === next.bold
    if (last && (same || !content.trim())) last.text += content
    else line.push(next)
  }
  return line
}
