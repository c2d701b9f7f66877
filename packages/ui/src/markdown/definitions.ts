/** Where a link leads, or a note: `[name]: https://…`, `[^name]: …`. */
export interface Definition {
  name: string
  lines: string[]
}

const toKey = (name: string) => name.trim().replace(/\s+/g, ' ').toLowerCase()

/** Of two with one name, the first counts. */
function byName(definitions: readonly Definition[]): Map<string, string> {
  return new Map(definitions.toReversed().map(({ name, lines }) => [toKey(name), lines.join('\n')]))
}

/** What the text refers to, and what that refers to. */
function findNamed(text: string, definitions: Map<string, string>, found = new Set<string>()): Set<string> {
  for (const [, name = ''] of text.matchAll(/\[([^[\]]+)\]/g)) {
    const key = toKey(name)
    const definition = definitions.get(key)
    if (definition === undefined || found.has(key)) continue
    found.add(key)
    findNamed(definition, definitions, found)
  }
  return found
}

/** Parts of a text that are parsed one by one, each with the definitions that it needs. */
export function addDefinitions(blocks: readonly string[], definitions: readonly Definition[]): string[] {
  const known = byName(definitions)
  return blocks.map((block) => {
    const needed = [...findNamed(block, known)].map((key) => `\n\n${known.get(key)}`)
    return block + needed.join('')
  })
}

/** The names of all notes as they are counted: by where they are first referred to. */
export function listNotes(blocks: readonly string[], definitions: readonly Definition[]): string[] {
  const notes = byName(definitions.filter(({ name }) => name.startsWith('^')))
  const found = new Set<string>()
  for (const block of blocks) findNamed(block, notes, found)
  return [...found].map((key) => key.slice(1))
}
