import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useChat } from '@/contexts/chat-context'
import { usePageEvent } from '@/hooks/use-page-event'
import { onPageEvent, type PlanApproval } from '@/lib/page-events'
import { resumePendingPlan, resumePlanAfterCompaction } from '@/lib/composer/pending-plan'
import { buildPlanApprovalMessage } from '@/lib/composer/plan-approval-message'
import { orSayWhyNot } from '@/operations/say-why-not'

/** Two panels may show the same session: only one of their composers may act on an approval. */
const taken = new WeakSet<PlanApproval>()

/** Sends the user's approval of a plan, with what was typed beside it; if asked to, once the conversation is compacted. */
export function usePlanApproval(isForThis: (approval: PlanApproval) => boolean): void {
  const { t } = useTranslation()
  const { sessionId, draft: typed, sendMessage } = useChat()
  const { send } = useStableCallbacks({
    send: (draft?: string) => sendMessage(buildPlanApprovalMessage(t, draft)),
  })

  const take = (approval: PlanApproval): boolean => {
    if (!isForThis(approval) || taken.has(approval)) return false
    taken.add(approval)
    return true
  }
  const draftOf = (approval: PlanApproval) => (approval.includeDraftInput === false ? '' : typed.getText())

  usePageEvent('lumet:approve-plan', (approval) => {
    if (!take(approval)) return
    const draft = draftOf(approval)
    if (draft) typed.setText('')
    send(draft)
  })

  const approveWithCompaction = async (approval: PlanApproval) => {
    const draft = draftOf(approval)
    const { planPath = '', planId } = approval
    // Noted down first: a reload during the compaction finds it.
    await window.desktopApi.sessionCommand(sessionId, {
      type: 'setPendingPlanExecution',
      planPath,
      planId,
      draftInputSnapshot: draft,
    })
    // The plan also goes on when the user has gone to another chat by then.
    const stop = onPageEvent('lumet:compaction-complete', (detail) => {
      if (detail.sessionId !== sessionId) return
      stop()
      void resumePlanAfterCompaction(window.desktopApi, sessionId, send)
    })
    if (draft && typed.getText() === draft) typed.setText('')
    sendMessage('/compact')
  }
  usePageEvent('lumet:approve-plan-with-compact', (approval) => {
    if (take(approval)) void orSayWhyNot(approveWithCompaction(approval), 'toast.failedToChangeSession')
  })

  useEffect(() => {
    void resumePendingPlan(window.desktopApi, sessionId, send)
    return onPageEvent('lumet:compaction-complete', (detail) => {
      if (detail.sessionId === sessionId) void resumePlanAfterCompaction(window.desktopApi, sessionId, send)
    })
  }, [sessionId, send])
}
