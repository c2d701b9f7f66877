const SEPARATOR = String.raw`\s*[,，、;；]\s*`
const NAME = String.raw`(?:[A-Z]\w*|mcp__[\w*-]+)\s*`
/** Behind a bracket also a blank is enough, or nothing: a field of one line joins the lines that are pasted into it. */
const BEHIND_BRACKET = String.raw`(?<=[)）])(?:${SEPARATOR}|\s*)`
const BETWEEN_RULES = new RegExp(
  `(?:${BEHIND_BRACKET}|(?<=(?:^|${SEPARATOR})${NAME})${SEPARATOR})(?=${NAME}(?:[(（]|${SEPARATOR}|$))`,
  'g',
)

const count = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0
/** `sum(a) OVER (b)` may stand in the brackets of a rule. */
const isClosed = (rule: string) => count(rule, /[(（]/g) <= count(rule, /[)）]/g)

/** Several rules may be typed at once, with commas of any kind between them. Kept as one, they would apply to nothing. */
export function splitRules(typed: string): string[] {
  const text = typed.replace(new RegExp(`${SEPARATOR}$`), '')
  const rules: string[] = []
  let start = 0
  for (const { index, 0: between } of text.matchAll(BETWEEN_RULES)) {
    const rule = text.slice(start, index)
    if (!isClosed(rule)) continue
    rules.push(rule)
    start = index + between.length
  }
  return [...rules, text.slice(start)]
}
