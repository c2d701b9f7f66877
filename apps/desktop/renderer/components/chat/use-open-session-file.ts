import type { Session } from '@lumet/shared/sessions/session-projection'
import { useCallback } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { openSessionFile } from './open-session-file'

/** Opens what a chat names, from where its agent worked at that time. */
export function useOpenSessionFile({
  workingDirectory,
  workspaceRootPath,
  sessionFolderPath: own,
  formerFolders,
}: Session): (path: string, namedAt?: number) => void {
  const { onOpenFile } = useAppShellContext()
  const working = workingDirectory || workspaceRootPath
  return useCallback(
    (path, namedAt = Infinity) => {
      const former = formerFolders?.find(({ until }) => namedAt < until)
      void openSessionFile(window.desktopApi, path, { working: former?.path ?? working, own }, onOpenFile)
    },
    [working, own, formerFolders, onOpenFile],
  )
}
