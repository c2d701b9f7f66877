import { isRecord } from '@lumet/core/is-record'
import { basename } from 'node:path'

/** Blocks that the app may fill from a file, also in lists. */
const BLOCK =
  /(?<=^[ \t]*)```(?:datatable|spreadsheet|html-preview|image-preview|pdf-preview)[ \t]*\n([\s\S]*?)^[ \t]*```[ \t]*$/gm

/** Says in an answer where its files are to be seen: of each, a chat would get no more than the path. */
export function pointToApp(answer: string): string {
  return answer.replaceAll(BLOCK, (block, spec: string) => {
    const names = readNames(spec)
    return names.length > 0 ? `📎 ${names.join(', ')}: open the desktop app to see it.` : block
  })
}

/** Of the files; none when the block holds its content itself. */
function readNames(spec: string): string[] {
  try {
    const { title, items, src }: Record<string, unknown> = JSON.parse(spec)
    const files = Array.isArray(items) ? items.filter(isRecord) : [{ src }]
    const names = files.flatMap(({ label, src }) =>
      typeof src === 'string' && src ? [typeof label === 'string' && label ? label : basename(src)] : [],
    )
    return names.length > 0 && typeof title === 'string' && title ? [title] : names
  } catch {
    return []
  }
}
