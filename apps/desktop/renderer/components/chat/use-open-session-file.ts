import type { Session } from '@lumet/shared/sessions/session-projection'
import { useCallback } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { openSessionFile } from './open-session-file'

/** Opens what a chat names, from where its agent works. */
export function useOpenSessionFile({
  workingDirectory,
  workspaceRootPath,
  sessionFolderPath: own,
}: Session): (path: string) => void {
  const { onOpenFile } = useAppShellContext()
  const working = workingDirectory || workspaceRootPath
  return useCallback(
    (path) => void openSessionFile(window.desktopApi, path, { working, own }, onOpenFile),
    [working, own, onOpenFile],
  )
}
