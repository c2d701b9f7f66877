import katex from 'katex'
import { CodeBlock } from '../CodeBlock'
import FormulaBlock from './FormulaBlock'

/** What formulas have instead of plain words: texts in braces, and commands. */
const TEXTS_AND_COMMANDS = /\\(text|math|mbox|operatorname)\p{L}*\*?\s*\{[^{}]*\}|\\\p{L}+/gu

/** Formulas leave out the blanks between words. */
const hasSentence = (code: string) => /\p{L}{3,}\s+\p{L}{3,}/u.test(code.replace(TEXTS_AND_COMMANDS, ''))

function isFormula(code: string): boolean {
  try {
    katex.renderToString(code, { displayMode: true, strict: 'ignore' })
    return !hasSentence(code)
  } catch {
    return false
  }
}

/** Agents name so both formulas and pieces of documents, with their notes and references. */
export default function LatexBlock({ code }: { code: string }) {
  return isFormula(code) ? <FormulaBlock code={code} /> : <CodeBlock code={code} language="latex" />
}
