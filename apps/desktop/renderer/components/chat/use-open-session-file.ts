import type { Session } from '@lumet/shared/sessions/session-projection'
import { useCallback } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { openSessionFile } from './open-session-file'

type Places = Pick<Session, 'workingDirectory' | 'workspaceRootPath' | 'formerFolders'>

/** `open` is how: by default in the window's preview. */
export type OpenSessionFile = (path: string, namedAt?: number, open?: (path: string) => void) => void

/** Where a chat's agent worked at that time. */
export function findWorkingFolder(
  { workingDirectory, workspaceRootPath, formerFolders }: Places,
  time: number,
): string | undefined {
  return formerFolders?.find(({ until }) => time < until)?.path ?? (workingDirectory || workspaceRootPath)
}

/** Opens what a chat names, from where its agent worked at that time. */
export function useOpenSessionFile({
  workingDirectory,
  workspaceRootPath,
  sessionFolderPath: own,
  formerFolders,
}: Session): OpenSessionFile {
  const { onOpenFile } = useAppShellContext()
  return useCallback(
    (path, namedAt = Infinity, open = onOpenFile) => {
      const places = { workingDirectory, workspaceRootPath, formerFolders }
      const working = findWorkingFolder(places, namedAt)
      void openSessionFile(window.desktopApi, path, { working, own }, open)
    },
    [workingDirectory, workspaceRootPath, own, formerFolders, onOpenFile],
  )
}
