/*
 * Keeps the paths of a session's open folders, in state and in storage alike. Undefined means that
 * nothing was decided yet, while an empty list means that all folders are closed.
 */
import type { SessionFile } from '@lumet/shared/protocol/session-requests'
import { useState } from 'react'
import * as storage from '@/lib/storage/local-storage'
import { listFolderPaths } from './session-files'

const KEY = storage.KEYS.sessionFilesExpandedFolders

/** The open folders of a session. All are open until the user has seen some; what comes later is closed. */
export function useExpandedFolders(sessionId: string, files: readonly SessionFile[]) {
  const [expanded, setExpanded] = useState(() => readExpanded(sessionId))
  const keep = (paths: string[]) => {
    storage.set(KEY, paths, sessionId)
    setExpanded(paths)
  }
  // Runs during render, and ends because keep sets expanded. A list without folders decides
  // nothing, so those that load later still start open.
  if (!expanded) {
    const folders = listFolderPaths(files)
    if (folders.length > 0) keep(folders)
  }
  return {
    isExpanded: (path: string) => expanded?.includes(path) ?? false,
    toggle: (path: string) =>
      keep(
        expanded?.includes(path) ? expanded.filter((other) => other !== path) : [...(expanded ?? []), path],
      ),
  }
}

function readExpanded(sessionId: string): string[] | undefined {
  const stored = storage.get<unknown>(KEY, undefined, sessionId)
  if (stored === undefined) return undefined
  // A stored value that is no list counts as all closed, and entries that are not strings are
  // dropped.
  return Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
}
