import { PlatformProvider, usePlatform } from '@lumet/ui/lib/platform-actions'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useMemo, type ReactNode } from 'react'
import type { OpenSessionFile } from './use-open-session-file'

export interface AgentFileActionsProps {
  onOpenFile: OpenSessionFile
  /** When the agent named the files. */
  namedAt: number
  children: ReactNode
}

/** Opens the files of previews outside the app from where the agent worked, which mostly names them from there. */
export function AgentFileActions({ onOpenFile, namedAt, children }: AgentFileActionsProps) {
  const platform = usePlatform()
  const { onOpenFileExternal, onRevealInFinder } = platform
  const { open, reveal } = useStableCallbacks({
    open: (path: string) => onOpenFile(path, namedAt, onOpenFileExternal),
    reveal: (path: string) => onOpenFile(path, namedAt, onRevealInFinder),
  })
  const actions = useMemo(
    () => ({
      ...platform,
      ...(onOpenFileExternal && { onOpenFileExternal: open }),
      ...(onRevealInFinder && { onRevealInFinder: reveal }),
    }),
    [platform, onOpenFileExternal, onRevealInFinder, open, reveal],
  )
  return <PlatformProvider actions={actions}>{children}</PlatformProvider>
}
