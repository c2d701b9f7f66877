// Answers write formulas as \(…\), \[…\], $…$ or $$…$$; the parser knows the last of them, in a line and around lines.

const CODE = '(`{3,}|~{3,})[\\s\\S]*?(?:\\1|(?![\\s\\S]))|(`+)(?!`)[\\s\\S]*?[^`]\\2(?!`)'
const FORMULA = '\\$\\$[\\s\\S]*?\\$\\$'
const BLOCK = '(?<=^([ \\t>]*))\\\\\\[([\\s\\S]+?)\\\\\\](?=[ \\t]*$)'
/** Behind a name or in a link's text, brackets are only escaped: row\[0\]. */
const IN_LINE = '\\\\\\((.+?)\\\\\\)|(?<![\\w[])\\\\\\[(.+?)\\\\\\]'
/** No letter, digit or blank stands where a price would have one. */
const SINGLE = '(?<![\\w$\\\\])\\$(?![\\s$])([^$\\n]{0,199}[^$\\s\\\\])\\$(?![\\w$])'

const MARKS = new RegExp([CODE, FORMULA, BLOCK, IN_LINE, SINGLE].join('|'), 'gm')

/** Between two units, as in "Revenue ($) | Cost ($)", stands what no formula begins or ends with. */
const isBetweenUnits = (text: string) => /^([)）"”/]|\]\s)|([(（]|\*\*)$/.test(text)

/** Such as "5 for order_items in US", whose underscore is none of a formula. */
const hasPrice = (text: string) =>
  /^\d/.test(text) && !text.includes('\\') && /[a-z]{2,} [a-z]{2,}/i.test(text)

/** Begins with a figure, or is a sentence between two prices. */
const mayBeMoney = (text: string) =>
  isBetweenUnits(text) ||
  hasPrice(text) ||
  (!/[\\^_=]/.test(text) && (/^[\d.,）-]/.test(text) || /[a-z]{2,} [a-z]{2,}|[、，。；：]/i.test(text)))

/** In a table's row a bar would end the cell, and with a backslash before it, it is a double one. */
const isInTable = (text: string, place: number) => text.startsWith('|', text.lastIndexOf('\n', place) + 1)

const count = (text: string, mark: RegExp) => text.match(mark)?.length ?? 0

/** Of "M) | Price [" the bar ends a cell; in "P(A | B)" it stands in brackets. */
function hasCellEnd(text: string): boolean {
  const [start = '', ...others] = text.split(' | ')
  return others.length > 0 && count(start, /[([{]/g) <= count(start, /[)\]}]/g)
}

const withoutBars = (formula: string) => formula.replace(/\\?\|/g, '\\vert ')

export function writeMathMarks(text: string): string {
  if (!/\$|\\[([]/.test(text)) return text
  return text.replace(
    MARKS,
    (
      all,
      _fence,
      _tick,
      indent?: string,
      block?: string,
      round?: string,
      square?: string,
      single?: string,
      place?: number,
    ) => {
      if (block !== undefined) return `$$\n${indent}${block.trim()}\n${indent}$$`
      if (all.startsWith('$$')) {
        const isCell = !all.includes('\n') && isInTable(text, place!) && !hasCellEnd(all.slice(2, -2))
        return isCell ? withoutBars(all) : all
      }
      const isMoney = single && (mayBeMoney(single) || (hasCellEnd(single) && isInTable(text, place!)))
      const formula = round ?? square ?? (isMoney ? undefined : single)
      const isCell = formula && isInTable(text, place!)
      if (formula === undefined || (isCell && /^\||[^\\]\|$/.test(formula))) return all
      const marked = `$$${formula.trim()}$$`
      return isCell ? withoutBars(marked) : marked
    },
  )
}
