/** What stands before a part of an equation, all of which is closed by a parenthesis. */
const BEFORE: Record<string, string> = { num: '(', den: '/(', sup: '^(', sub: '_(', rad: '√(', d: '(' }

const EQUATION = /<m:oMath(?:\s[^>]*)?>.*?<\/m:oMath>/gs
const SIGN = /<m:chr m:val="([^"]*)"\s*\/>/g
/** Between the places of a matrix, equations one below another, and a root's degree and what stands in it. */
const BETWEEN = /<\/m:(?:e|deg)>\s*(<\/m:mr>\s*<m:mr>\s*)?<m:e>/g
const PART = /<(\/?)m:(num|den|sup|sub|rad|d)(?:\s[^>]*)?(?<!\/)>/g

/** Puts the equations of a text document into its text in one line, since who reads that on leaves them out. */
export function writeEquations(xml: string): string {
  return xml.replace(/<\/?m:oMathPara(?:\s[^>]*)?>/g, '').replace(EQUATION, (equation) => {
    const text = equation
      .replace(SIGN, '$1')
      .replace(BETWEEN, (_, row?: string) => (row ? '; ' : ', '))
      .replace(PART, (_, isEnd: string, name: string) => (isEnd ? ')' : BEFORE[name]!))
      .replace(/<[^>]*>/g, '')
    return `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`
  })
}
