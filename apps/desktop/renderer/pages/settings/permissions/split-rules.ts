const SEPARATOR = String.raw`\s*[,，、;；]\s*`
const NAME = String.raw`(?:[A-Z]\w*|mcp__[\w*-]+)\s*`
const BETWEEN_RULES = new RegExp(
  `(?<=[)）]|(?:^|${SEPARATOR})${NAME})${SEPARATOR}(?=${NAME}(?:[(（]|${SEPARATOR}|$))`,
)

/** Several rules may be typed at once, with commas of any kind between them. Kept as one, they would apply to nothing. */
export const splitRules = (typed: string): string[] =>
  typed.replace(new RegExp(`${SEPARATOR}$`), '').split(BETWEEN_RULES)
