/*
 * Gathers what a menu for several selected sessions needs: what they have in common, and actions
 * that run on all of them. Selected ids are first matched with the known sessions, and counts,
 * common values and actions all rest on that list. The changes themselves go through the handlers
 * of the app shell, one call for each session. Archiving and deleting clear the selection while
 * they are still at work.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import { useAtomValue, useSetAtom, useStore } from 'jotai'
import { toast } from 'sonner'
import { sessionSelection } from '@/atoms/entity-selection'
import { clearSessionSelectionAtom } from '@/navigation/session-list'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { sendToWorkspaceAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { getSessionStatus } from '@/navigation/session-filter'
import { getCommonLabelIds, toggleLabel } from '@/lib/sessions/session-labels'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { sayWithUndo, watchServer } from '@/operations/leave-server'
import { sayWhyNot } from '@/operations/say-why-not'

/** What can be done with all selected sessions at once. */
export function useSessionBatch() {
  const shell = useAppShellContext()
  const store = useStore()
  const selectedIds = sessionSelection.useSelectedIds()
  const metas = useAtomValue(sessionMetaMapAtom)
  const clear = useSetAtom(clearSessionSelectionAtom)
  const sendToWorkspace = useSetAtom(sendToWorkspaceAtom)
  // An id without a known session adds nothing, so `ids` and `sessions` stay in step by index.
  const sessions = [...selectedIds].flatMap((id) => metas.get(id) ?? [])
  const ids = sessions.map(({ id }) => id)
  const statuses = new Set(sessions.map(getSessionStatus))
  // `every` is true for an empty list, hence the check of the length.
  const areAllFlagged = sessions.length > 0 && sessions.every(({ isFlagged }) => isFlagged)
  const areAllArchived = sessions.length > 0 && sessions.every(({ isArchived }) => isArchived)
  const say = (text: string, count = ids.length) => toast(i18n.t(`toast.${text}`, { count }))
  return {
    count: ids.length,
    /** Undefined when they differ. */
    commonStatusId: statuses.size === 1 ? [...statuses][0] : undefined,
    areAllFlagged,
    areAllArchived,
    commonLabelIds: getCommonLabelIds(sessions),
    toggleLabel: (labelId: string) =>
      toggleLabel(sessions, labelId).forEach((labels, i) => {
        // Results belong to sessions by index. One that is still the same array has not changed
        // and is not sent.
        if (labels !== sessions[i]!.labels) shell.onSessionLabelsChange(ids[i]!, labels)
      }),
    send: () => sendToWorkspace(ids),
    setStatus: (statusId: string) => ids.forEach((id) => shell.onSessionStatusChange(id, statusId)),
    toggleFlags: async () => {
      // A mixed selection is flagged as a whole: the flags come off only when all have one.
      const change = areAllFlagged ? shell.onUnflagSession : shell.onFlagSession
      const changed = (await Promise.all(ids.map(change))).filter(Boolean)
      if (changed.length > 0) say(areAllFlagged ? 'sessionsUnflagged' : 'sessionsFlagged', changed.length)
    },
    /** Into the archive, or out of it when all are there. One press takes it back for all. */
    toggleArchive: async () => {
      const [run, undo] = [shell.onArchiveSession, shell.onUnarchiveSession]
      const [change, takeBack] = areAllArchived ? [undo, run] : [run, undo]
      // With 1 of 3 already archived, only the other 2 move. Undo then brings back those 2 and
      // leaves the first in the archive.
      const moving = areAllArchived ? sessions : sessions.filter(({ isArchived }) => !isArchived)
      // All calls start here, before the selection is cleared. A session whose change yields false
      // is left out of both the notice and the undo.
      const changes = moving.map(async ({ id }) => ((await change(id)) ? [id] : []))
      clear()
      const changed = (await Promise.all(changes)).flat()
      if (changed.length === 0) return
      const text = areAllArchived ? 'toast.sessionsRestored' : 'toast.sessionsArchived'
      sayWithUndo(i18n.t(text, { count: changed.length }), () => changed.forEach((id) => void takeBack(id)))
    },
    /** Asks once for all. */
    remove: async () => {
      const [first, ...others] = sessions
      if (!first) return
      // Three sessions, the first named Costs, give `Costs (+2)`.
      const title = getSessionTitle(first) + (others.length > 0 ? ` (+${others.length})` : '')
      let deleted = 0
      const isHere = watchServer({ store })
      try {
        // Only this call can ask, as those below pass `true`. If it is declined, nothing is
        // deleted and the selection stays.
        if (!(await shell.onDeleteSession(first.id, false, title))) return
        deleted++
        // Not at the end: many take a while, in which the user selects others.
        clear()
        for (const { id } of others) {
          // Asked before each further deletion, so the rest is left alone once it says no.
          if (!isHere()) break
          await shell.onDeleteSession(id, true)
          deleted++
        }
      } catch (error) {
        sayWhyNot(error, 'toast.failedToDeleteSession')
      }
      // Also reached after an error: if the third of five fails, the failure is shown and then a
      // notice for the 2 that are gone.
      if (deleted > 0) say('sessionsDeleted', deleted)
    },
  }
}
