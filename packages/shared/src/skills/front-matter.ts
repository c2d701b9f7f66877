import { parse } from 'yaml'
import { stripBom } from '../utils/json-files'

const FRONT_MATTER = /^---[ \t]*\r?\n([\s\S]*?)(?<=\n)---[ \t]*(?:\r?\n|$)/

/** A field's name with the colon of a Chinese keyboard behind it, which YAML takes for a part of the text. */
const WIDE_COLON = /^(\w+)[ \t]*：[ \t]*/gm

/** A text with a colon in it, which YAML takes for a second field on the line. Many who describe a skill write one. */
const COLON_WITHIN = /^(\w+:[ \t]+)(?=[^\s"'|>[{&*!])(.*:[ \t].*)$/gm

function parseFields(fields: string): unknown {
  try {
    return parse(fields)
  } catch (error) {
    const quoted = fields.replace(
      COLON_WITHIN,
      (_line, field: string, text: string) => field + JSON.stringify(text),
    )
    if (quoted === fields) throw error
    return parse(quoted)
  }
}

/**
 * Splits a Markdown text at the two `---` lines around the YAML block that it opens with. Without such a block, all
 * of it is body. Raises when the block is no YAML.
 */
export function readFrontMatter(markdown: string): { metadata: unknown; body: string } {
  const text = stripBom(markdown)
  const match = FRONT_MATTER.exec(text)
  if (!match) return { metadata: {}, body: text }
  const fields = (match[1] ?? '').replace(WIDE_COLON, '$1: ')
  return { metadata: parseFields(fields) ?? {}, body: text.slice(match[0].length) }
}
