import { parseFileSpec } from './file-spec'
import { linkTarget } from './link-target'

const FILE_BLOCK = /```(?:datatable|spreadsheet|(?:html|image|pdf)-preview)[^\n]*\n([^]*?)```/
const PICTURE_START = /!\[(?:[^[\]\n]|\[[^[\]\n]*\])*\]\(\s*/
const ADDRESS = /(?:<([^<>\n]+)>|((?:[^()\n]|\([^()\n]*\))+?))/
const TITLE = /(?:\s+(?:"[^"\n]*"|'[^'\n]*'))?\s*\)/
const SHOWN = new RegExp(
  [FILE_BLOCK.source, PICTURE_START.source + ADDRESS.source + TITLE.source].join('|'),
  'g',
)

export interface NamedFile {
  name: string
  /** In the text itself, not in a block of its own. */
  isPicture: boolean
}

/**
 * The files that an answer shows, by the names under which pages read them. Chats that are stored know them by their places
 * in this list: the names change when a chat's folder does.
 */
export function listShownFiles(answer: string): NamedFile[] {
  return [...answer.matchAll(SHOWN)].flatMap(([, code, quoted, plain = '']): NamedFile[] => {
    if (code !== undefined) return listSources(code).map((name) => ({ name, isPicture: false }))
    const file = linkTarget(quoted ?? plain)
    return file?.kind === 'file' ? [{ name: file.target, isPicture: true }] : []
  })
}

function listSources(code: string): string[] {
  try {
    return parseFileSpec(code).items.map(({ src }) => src)
  } catch {
    return []
  }
}
