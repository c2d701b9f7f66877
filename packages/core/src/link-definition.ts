const SCHEME = /^[a-z][a-z\d+.-]+:\D/i
const PATH = /^[#/.?]|\\|\.\p{L}/u

/**
 * Whether what stands behind "[name]:" at the start of a line is the target of links. Markdown takes any word for one and
 * shows nothing of the line, also of "[2024]: 120".
 */
export const definesLink = (word: string): boolean => SCHEME.test(word) || PATH.test(word)
