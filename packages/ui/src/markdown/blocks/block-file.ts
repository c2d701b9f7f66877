import { readNamedFile } from '@lumet/core/named-file'
import { use, useCallback } from 'react'
import { usePlatform } from '../../lib/platform-actions'
import { useLoaded } from '../../lib/use-loaded'
import { MarkdownContext } from '../markdown-context'

/**
 * How answers read the files that they name: as they were when the answer was complete, where that was kept. Blocks look into
 * the session's folder first, pictures of the text into that in which the agent worked.
 */
export function useBlockFileReader<T>(
  read: ((path: string) => Promise<T>) | undefined,
  isPicture = false,
): (name: string) => Promise<{ value: T; path: string }> {
  const { folder, workingFolder, shownFiles } = use(MarkdownContext)
  const { onFindShownFile } = usePlatform()
  return useCallback(
    async (name: string) => {
      if (!read) throw new Error(`${name} cannot be read here`)
      const file = shownFiles?.get(name)
      const path = file && folder && (await onFindShownFile?.(file, folder))
      if (path) return { value: await read(path), path }
      return readNamedFile(name, isPicture ? [workingFolder, folder] : [folder, workingFolder], read)
    },
    [read, isPicture, folder, workingFolder, shownFiles, onFindShownFile],
  )
}

/** What the host reads from a block's file; a host that can't read says so. */
export function useBlockFile<T>(name: string, read: ((path: string) => Promise<T>) | undefined) {
  const { value, error } = useLoaded(name, useBlockFileReader(read))
  return { ...value, error }
}
