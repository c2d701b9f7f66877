/*
 * Wraps the session actions it is given so that each one tells its outcome in a toast. Flagging
 * and archiving go through one helper that pairs an action with its opposite for the undo;
 * deleting has no opposite and gets a plain toast. The wrapped functions stay the same until an
 * action or the translation changes.
 */
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { sayWithUndo } from '@/operations/leave-server'
import { sayWhyNot } from '@/operations/say-why-not'

/** Gives false when it was not done, which has been said. */
type SessionAction = (sessionId: string) => Promise<boolean>

export interface SessionActions {
  onFlag: SessionAction
  onUnflag: SessionAction
  onArchive: SessionAction
  onUnarchive: SessionAction
  onDelete: (sessionId: string, skipConfirmation?: boolean, displayTitle?: string) => Promise<boolean>
}

/** Session actions that say what they did and offer to take it back. */
export function useSessionActions({ onFlag, onUnflag, onArchive, onUnarchive, onDelete }: SessionActions) {
  const { t } = useTranslation()
  return useMemo(() => {
    const withToast =
      (run: SessionAction, undo: SessionAction, text: string) =>
      async (sessionId: string): Promise<void> => {
        if (!(await run(sessionId))) return
        // Undo runs the bare opposite, not its wrapped form, so no second toast with another undo
        // follows. The text key needs a partner: toast.sessionFlagged also looks up
        // toast.sessionFlaggedDesc.
        sayWithUndo(t(text), () => void undo(sessionId), t(`${text}Desc`))
      }
    return {
      handleFlagWithToast: withToast(onFlag, onUnflag, 'toast.sessionFlagged'),
      handleUnflagWithToast: withToast(onUnflag, onFlag, 'toast.sessionFlagRemoved'),
      handleArchiveWithToast: withToast(onArchive, onUnarchive, 'toast.sessionArchived'),
      handleUnarchiveWithToast: withToast(onUnarchive, onArchive, 'toast.sessionRestored'),
      handleDeleteWithToast: async (sessionId: string, skipConfirmation = false, displayTitle?: string) => {
        try {
          // False, with no toast, when the action reports that nothing was deleted; a thrown error
          // is told and becomes false as well.
          const isDeleted = await onDelete(sessionId, skipConfirmation, displayTitle)
          if (isDeleted) toast(t('toast.sessionDeleted'))
          return isDeleted
        } catch (error) {
          sayWhyNot(error, 'toast.failedToDeleteSession')
          return false
        }
      },
    }
  }, [t, onFlag, onUnflag, onArchive, onUnarchive, onDelete])
}
