import { forEachChild, parse, type SyntaxNode, type Word } from 'unbash'

/** Nobody needs more in order to read. */
const MOST_LETTERS = 100_000

/** In place of a variable, other values could be read as further commands. */
const PLAIN = /^[^\s;&|<>()'"`\\$]*$/
const COMPUTED = /^(\$(HOME|PWD)\b[\w./-]*|\$\(.*\))$/s

/** Signs that may stand within others of their kind. */
const toNestable = (value: string) => value.replace(/^`([^`]*)`$/, (_, command: string) => `$(${command})`)

/** These give variables what the line does not say. */
const SETTING = /^(read|mapfile|readarray|getopts|printf|eval)$/
const UNKNOWN = '$'

/** What the line itself gives to its variables. */
function listVariables(line: string): Map<string, string[]> {
  const found = new Map<string, string[]>()
  const add = (name: string, words?: readonly Word[]) => {
    const values = words?.map(({ value }) => toNestable(value)) ?? [UNKNOWN]
    if (/^\w+$/.test(name)) found.set(name, [...(found.get(name) ?? []), ...values])
  }
  const visit = (node: SyntaxNode) => {
    if (node.type === 'For') add(node.name.value, node.wordlist)
    if (node.type === 'Assignment')
      add(node.name, node.value?.type === 'Word' && !node.append ? [node.value] : undefined)
    if (node.type === 'Command' && SETTING.test(node.name?.value ?? ''))
      for (const { text } of node.args) add(text.replace(/=.*/s, ''))
    forEachChild(node, visit)
  }
  visit(parse(line))
  return found
}

/** The line once for each value of its variables, with that in their place; as it is where there are too many. */
export function fillVariables(line: string): string[] {
  let letters = 0
  const fill = (one: string, done: readonly string[]): string[] => {
    if (!one.includes('$') || (letters += one.length) > MOST_LETTERS) return [one]
    for (const [name, values] of listVariables(one)) {
      const place = new RegExp(`\\$(?:${name}\\b|\\{${name}\\})`, 'g')
      const isKnown = values.every((value) => PLAIN.test(value) || COMPUTED.test(value))
      if (done.includes(name) || !isKnown || values.length === 0 || one.search(place) < 0) continue
      return values.flatMap((value) =>
        fill(
          one.replace(place, () => value),
          [...done, name],
        ),
      )
    }
    return [one]
  }
  const lines = fill(line, [])
  return letters > MOST_LETTERS ? [line] : lines
}
