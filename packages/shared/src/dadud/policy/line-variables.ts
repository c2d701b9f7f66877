import { forEachChild, parse, type SyntaxNode, type Word } from 'unbash'

/** Nobody needs more in order to read. */
const MOST_LETTERS = 100_000

/** In place of a variable, other values could be read as further commands. */
const PLAIN = /^[^\s;&|<>()'"`\\$]*$/
const COMPUTED = /^(\$(HOME|PWD)\b[\w./-]*|\$\(.*\)|`.*`)$/s

/** What the line itself gives to its variables. */
function listVariables(line: string): Map<string, string[]> {
  const found = new Map<string, string[]>()
  const add = (name: string, words: readonly Word[] = []) =>
    found.set(name, [...(found.get(name) ?? []), ...words.map(({ value }) => value)])
  const visit = (node: SyntaxNode) => {
    if (node.type === 'For') add(node.name.value, node.wordlist)
    if (node.type === 'Assignment' && node.value?.type === 'Word') add(node.name, [node.value])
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
      if (
        done.includes(name) ||
        !isKnown ||
        values.length === 0 ||
        !/^\w+$/.test(name) ||
        one.search(place) < 0
      )
        continue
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
