import { useAppShellContext } from '@/contexts/app-shell-context'
import { useSessionActions } from './use-session-actions'

/** What the window's shell does with sessions, each with a notice that says so. */
export function useShellSessionActions() {
  const shell = useAppShellContext()
  return useSessionActions({
    onFlag: shell.onFlagSession,
    onUnflag: shell.onUnflagSession,
    onArchive: shell.onArchiveSession,
    onUnarchive: shell.onUnarchiveSession,
    onDelete: shell.onDeleteSession,
  })
}
