import { parseFileSpec } from './file-spec'
import { linkTarget } from './link-target'

const FILE_BLOCK = /```(?:datatable|spreadsheet|(?:html|image|pdf)-preview)[^\n]*\n([^]*?)```/
const PICTURE = /!\[(?:[^[\]\n]|\[[^[\]\n]*\])*\]\(((?:[^()\n]|\([^()\n]*\))+)\)/
const SHOWN = new RegExp(`${FILE_BLOCK.source}|${PICTURE.source}`, 'g')

/** No path is longer, and a model that repeats itself may write blanks without end. */
const MAX_ADDRESS_LENGTH = 4096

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
  return [...answer.matchAll(SHOWN)].flatMap(([, code, address = '']): NamedFile[] => {
    if (code !== undefined) return listSources(code).map((name) => ({ name, isPicture: false }))
    const file = address.length > MAX_ADDRESS_LENGTH ? undefined : linkTarget(withoutTitle(address.trim()))
    return file?.kind === 'file' ? [{ name: file.target, isPicture: true }] : []
  })
}

function withoutTitle(address: string): string {
  return /^<([^<>]+)>/.exec(address)?.[1] ?? address.replace(/\s+("[^"]*"|'[^']*')$/, '')
}

function listSources(code: string): string[] {
  try {
    return parseFileSpec(code).items.map(({ src }) => src)
  } catch {
    return []
  }
}
