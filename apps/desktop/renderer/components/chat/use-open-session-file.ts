import type { Session } from '@lumet/shared/sessions/session-projection'
import { useCallback } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { openSessionFile } from './open-session-file'

/** `open` is how: by default in the window's preview. */
export type OpenSessionFile = (path: string, namedAt?: number, open?: (path: string) => void) => void

/** Opens what a chat names, from where its agent worked at that time. */
export function useOpenSessionFile({
  workingDirectory,
  workspaceRootPath,
  sessionFolderPath: own,
  formerFolders,
}: Session): OpenSessionFile {
  const { onOpenFile } = useAppShellContext()
  const working = workingDirectory || workspaceRootPath
  return useCallback(
    (path, namedAt = Infinity, open = onOpenFile) => {
      const former = formerFolders?.find(({ until }) => namedAt < until)
      void openSessionFile(window.desktopApi, path, { working: former?.path ?? working, own }, open)
    },
    [working, own, formerFolders, onOpenFile],
  )
}
