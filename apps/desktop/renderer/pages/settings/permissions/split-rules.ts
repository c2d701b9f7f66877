/** Several rules may be typed at once, with commas of any kind between them. Kept as one, they would apply to nothing. */
export const splitRules = (typed: string): string[] =>
  typed.split(/(?<=[)）])\s*[,，、;；]\s*(?=(?:[A-Z]\w*|mcp__\w+)\s*(?:[(（]|$))/)
