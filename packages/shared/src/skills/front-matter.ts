import { parse } from 'yaml'
import { stripBom } from '../utils/json-files'

const FRONT_MATTER = /^---[ \t]*\r?\n([\s\S]*?)(?<=\n)---[ \t]*(?:\r?\n|$)/

/**
 * Splits a Markdown text at the two `---` lines around the YAML block that it opens with. Without such a block, all
 * of it is body. Raises when the block is no YAML.
 */
export function readFrontMatter(markdown: string): { metadata: unknown; body: string } {
  const text = stripBom(markdown)
  const match = FRONT_MATTER.exec(text)
  if (!match) return { metadata: {}, body: text }
  return { metadata: parse(match[1] ?? '') ?? {}, body: text.slice(match[0].length) }
}
