import { i18n } from '@lumet/shared/i18n/setup'
import { useAtomValue, useSetAtom } from 'jotai'
import { toast } from 'sonner'
import { sessionSelection } from '@/atoms/entity-selection'
import { clearSessionSelectionAtom } from '@/navigation/session-list'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getSessionStatus } from '@/navigation/session-filter'
import { getSessionTitle } from '@/lib/session-title'

/** What can be done with all selected sessions at once. */
export function useSessionBatch() {
  const shell = useAppShellContext()
  const selectedIds = sessionSelection.useSelectedIds()
  const metas = useAtomValue(sessionMetaMapAtom)
  const clear = useSetAtom(clearSessionSelectionAtom)
  const sessions = [...selectedIds].flatMap((id) => metas.get(id) ?? [])
  const ids = sessions.map(({ id }) => id)
  const statuses = new Set(sessions.map(getSessionStatus))
  const areAllFlagged = sessions.length > 0 && sessions.every(({ isFlagged }) => isFlagged)
  const say = (text: string) => toast(i18n.t(`toast.${text}`, { count: ids.length }))
  return {
    count: ids.length,
    /** Undefined when they differ. */
    commonStatusId: statuses.size === 1 ? [...statuses][0] : undefined,
    areAllFlagged,
    setStatus: (statusId: string) => ids.forEach((id) => shell.onSessionStatusChange(id, statusId)),
    toggleFlags: () => {
      ids.forEach(areAllFlagged ? shell.onUnflagSession : shell.onFlagSession)
      say(areAllFlagged ? 'sessionsUnflagged' : 'sessionsFlagged')
    },
    archive: () => {
      ids.forEach((id) => shell.onArchiveSession(id))
      clear()
      say('sessionsArchived')
    },
    /** Asks once for all. */
    remove: async () => {
      const [first, ...others] = sessions
      if (!first) return
      const title = getSessionTitle(first) + (others.length > 0 ? ` (+${others.length})` : '')
      try {
        if (!(await shell.onDeleteSession(first.id, false, title))) return
        for (const { id } of others) await shell.onDeleteSession(id, true)
        say('sessionsDeleted')
      } catch (error) {
        console.error('Failed to delete the selected sessions:', error)
        toast.error(i18n.t('toast.unknownError'))
      }
      clear()
    },
  }
}
