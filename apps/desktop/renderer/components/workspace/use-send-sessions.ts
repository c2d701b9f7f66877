/*
 * Sends sessions to another workspace one at a time, while a single toast goes from loading to
 * success or failure under the same id. The pairs of workspace and session that got through are
 * kept in a ref for as long as the component lives, so a repeated call sends just the remainder.
 * Progress comes from transfer events, whose listener lives only as long as one call.
 */
import { errorText } from '@lumet/core/error-text'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { i18n } from '@lumet/shared/i18n/setup'
import { useStore } from 'jotai'
import { useRef, useState } from 'react'
import { toast } from 'sonner'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { dispatchPageEvent } from '@/lib/page-events'
import { routes } from '@/navigation/navigate'
import { requireShownServer, watchServer } from '@/operations/leave-server'

/** Copies sessions to a workspace of another server, one after the other, and says how it went. */
export function useSendSessions() {
  const { onSelectWorkspace } = useAppShellContext()
  const store = useStore()
  const [progress, setProgress] = useState(0)
  /** A second try must not copy again what the first one did. */
  const arrived = useRef(new Set<string>())

  /** True when all have arrived. */
  async function send(wantedIds: string[], { id, name }: Workspace): Promise<boolean> {
    const api = window.desktopApi
    // The key holds the workspace as well as the session, so a session copied to one workspace can
    // still be sent to another.
    const sessionIds = wantedIds.filter((sessionId) => !arrived.current.has(`${id} ${sessionId}`))
    const target = name
    const notice = toast.loading(i18n.t('sendToWorkspace.sending', { count: sessionIds.length, target }))
    const sent: string[] = []
    const warnings: string[] = []
    const isHere = watchServer({ store })
    // The bar counts finished sessions plus the share of the current one: index 1 of 4 with 5 of
    // 10 chunks gives (1 + 0.5) / 4 = 0.375. A total of 0 chunks counts as a whole session, which
    // avoids dividing by zero.
    const undo = api.onTransferProgress(({ sessionIndex, sessionCount, chunkSent, chunkTotal }) =>
      setProgress((sessionIndex + (chunkTotal === 0 ? 1 : chunkSent / chunkTotal)) / sessionCount),
    )
    try {
      for (const [index, sessionId] of sessionIds.entries()) {
        if (store.get(sessionMetaMapAtom).get(sessionId)?.isProcessing)
          throw new Error(i18n.t('sendToWorkspace.stillAtWork'))
        // Asked before each copy and not just once, because the window can change during the await
        // of the copy before.
        requireShownServer({ store }, isHere)
        const copy = await api.transferSessionToWorkspace(sessionId, id, index, sessionIds.length)
        // Noted right after its own copy, so that a failure in a later session doesn't lose it.
        arrived.current.add(`${id} ${sessionId}`)
        sent.push(copy.sessionId)
        warnings.push(...(copy.warnings ?? []))
      }
      const route = routes.view.allSessions(sent[0])
      toast.success(i18n.t('sendToWorkspace.sent', { count: sent.length, target }), {
        id: notice,
        description: warnings.join('\n') || undefined,
        action: {
          label: i18n.t('sendToWorkspace.open'),
          onClick: () => void onSelectWorkspace(id, false, { route }),
        },
      })
      return true
    } catch (error) {
      const before = sent.length > 0 && i18n.t('sendToWorkspace.sentBefore', { count: sent.length })
      // With 5 to send and 2 copied before the error, this says 3 failed, and the description adds
      // the 2 that arrived.
      toast.error(i18n.t('sendToWorkspace.failedToSend', { count: sessionIds.length - sent.length }), {
        id: notice,
        description: [errorText(error), before].filter(Boolean).join('\n'),
      })
      return false
    } finally {
      undo()
      setProgress(0)
      // Also told after a failure halfway, since the sessions sent before it do exist in the
      // target.
      if (sent.length > 0) dispatchPageEvent('lumet:sessions-sent', { workspaceId: id })
    }
  }
  return { progress, send }
}
