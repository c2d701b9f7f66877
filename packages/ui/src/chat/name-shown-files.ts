import { listShownFiles } from '@lumet/core/shown-files'
import type { ShownFile } from '@lumet/shared/sessions/message-types'

/** The kept files of an answer, by the names under which its text shows them. */
export function nameShownFiles(
  text: string,
  files: readonly ShownFile[] | undefined,
): ReadonlyMap<string, ShownFile> | undefined {
  if (!files) return undefined
  const names = listShownFiles(text)
  return new Map(
    files.flatMap((file) => {
      const name = names[file.place]?.name
      return name === undefined ? [] : [[name, file]]
    }),
  )
}
