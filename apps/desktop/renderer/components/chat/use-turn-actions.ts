/*
 * Turns clicks in one chat's transcript into session commands, page events and navigation.
 * Annotations, edits and retries go through `tell`, which checks the shown server before it sends;
 * `command` adds a toast to that and passes the failure on. Branching makes a new session instead,
 * and accepting a plan only dispatches a page event. Edits, retries and accepted plans also put
 * the focus back in the message field.
 */
import { cutText } from '@lumet/core/cut-text'
import { trimMessage } from '@lumet/core/trim-message'
import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import type { SessionCommand } from '@lumet/shared/protocol/session-commands'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useStore } from 'jotai'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { dispatchPageEvent } from '@/lib/page-events'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { navigate, routes } from '@/navigation/navigate'
import { focusedPanelRouteAtom } from '@/navigation/panel-stack'
import { requireShownServer } from '@/operations/leave-server'
import { findTextElements } from '@/operations/message-badges'
import { sayWhyNot } from '@/operations/say-why-not'
import { normalizeFollowUpsMarkdown } from './follow-up-section'
import { writePendingNotes } from './use-follow-ups'
import { findWorkingFolder } from './use-open-session-file'
import { resolveBranchNewPanelOption, type BranchOptions, type TurnActions } from './turn-actions'

/**
 * Matched against the text of the error; either phrase swaps the raw message for the hint below.
 */
const OTHER_BACKEND = /source and target providers must match|same provider\/backend/
const BRANCH_HINT =
  'Branching is only supported within the same provider/backend. Switch this panel connection and try again.'

/**
 * What the caller supplies and this hook passes through unchanged. `onSendMessage` is taken out
 * before the rest is spread: only a failed retry uses it.
 */
type GivenActions = Pick<
  TurnActions,
  'onOpenFile' | 'onOpenUrl' | 'onOpenOverlay' | 'onSaveAndSendFollowUp' | 'onRespondToCredential'
> & {
  onSendMessage: (message: string) => void
}

export function useTurnActions(session: Session, { onSendMessage, ...given }: GivenActions): TurnActions {
  const { t } = useTranslation()
  const store = useStore()
  const shell = useOptionalAppShellContext()
  const onCreateSession = shell?.onCreateSession
  const { id: sessionId, messages } = session

  // Being async, it turns a throw from `requireShownServer` into a rejection too, so callers
  // handle both failures in one place.
  const tell = async (command: SessionCommand) => {
    requireShownServer({ store })
    await window.desktopApi.sessionCommand(sessionId, command)
  }
  // Shows the failure and throws it again, so that whoever awaits an annotation or an edit learns
  // that nothing was saved.
  const command = async (command: SessionCommand, failure: string) => {
    try {
      await tell(command)
    } catch (error) {
      toast.error(t(failure), { description: error instanceof Error ? error.message : 'Unknown error' })
      throw error
    }
  }

  const branch = async (messageId: string, options?: BranchOptions) => {
    const { llmConnection, model, workingDirectory, enabledSourceSlugs } = session
    // Remembered before the wait, to compare with the place that has the focus once the session
    // exists.
    const place = store.get(focusedPanelRouteAtom)
    try {
      const created = await onCreateSession!(session.workspaceId, {
        branchFromMessageId: messageId,
        branchFromSessionId: sessionId,
        name: t('chat.branchOf', { name: getSessionTitle(session) }),
        // It goes on with the same provider.
        llmConnection,
        model,
        workingDirectory,
        enabledSourceSlugs,
      })
      // Who has gone elsewhere meanwhile finds it in the list: what they type is for another chat.
      if (store.get(focusedPanelRouteAtom) !== place) return
      navigate(routes.view.allSessions(created.id), { newPanel: resolveBranchNewPanelOption(options) })
      dispatchFocusInputEvent({ sessionId: created.id })
    } catch (error) {
      // Anything thrown that is no Error, or has an empty message, gets the fixed text.
      const reason = (error instanceof Error && error.message) || 'Failed to create branch'
      const description = OTHER_BACKEND.test(reason) ? BRANCH_HINT : reason
      toast.error(t('toast.couldNotCreateBranch'), { description })
    }
  }

  // The button or field that began the turn is gone then.
  const goOnWriting = () => dispatchFocusInputEvent({ sessionId })

  return useStableCallbacks({
    ...given,
    findWorkingFolder: (time) => findWorkingFolder(session, time),
    onAcceptPlan(isCompactedFirst: boolean) {
      // The latest plan counts. Without one the event still goes out, with path and id undefined.
      const plan = messages.findLast(({ role }) => role === 'plan')
      dispatchPageEvent(isCompactedFirst ? 'lumet:approve-plan-with-compact' : 'lumet:approve-plan', {
        sessionId,
        planPath: plan?.planPath,
        planId: plan?.id,
        includeDraftInput: true,
        source: 'plan-card',
      })
      goOnWriting()
    },
    onBranch:
      session.supportsBranching && onCreateSession
        ? (messageId: string, options?: BranchOptions) => void branch(messageId, options)
        : undefined,
    onAddAnnotation: (messageId, annotation) =>
      command({ type: 'addAnnotation', messageId, annotation }, 'toast.couldNotSaveHighlight'),
    onUpdateAnnotation: (messageId, annotationId, patch) =>
      command({ type: 'updateAnnotation', messageId, annotationId, patch }, 'toast.couldNotUpdateHighlight'),
    // Nobody waits for this one: `command` has already shown the toast, and the empty catch keeps
    // its second throw from becoming an unhandled rejection.
    onRemoveAnnotation: (messageId, annotationId) =>
      void command(
        { type: 'removeAnnotation', messageId, annotationId },
        'toast.couldNotRemoveHighlight',
      ).catch(() => {}),
    async onEditUserMessage(messageId: string, text: string, original: string) {
      // Compares what the message says now with what it said when editing began. If it read "a"
      // then and reads "b" now, the edit is refused, since it would overwrite the "b". A message
      // that is no longer in the list counts as unchanged.
      const now = messages.find(({ id }) => id === messageId)?.content ?? original
      if (now !== original) {
        const reason = t('toast.messageChangedMeanwhile', { text: cutText(now, 200) })
        toast.error(t('toast.couldNotEditMessage'), { description: reason })
        throw new Error(reason)
      }
      goOnWriting()
      const content = trimMessage(normalizeFollowUpsMarkdown(text))
      const textElements = findTextElements(store, content)
      const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
      const edit = { type: 'updateMessageContent', messageId, content, textElements, timeZone } as const
      // Looks only at what follows the edited message: for the third of five, index 2, the slice
      // starts at 3 and holds the last two. The notes reach the draft only after the command has
      // succeeded, because a failure throws before that.
      const notes = writePendingNotes(messages.slice(messages.findIndex(({ id }) => id === messageId) + 1))
      await command(edit, 'toast.couldNotEditMessage')
      // Above the draft: whoever is typing goes on at its end.
      if (notes) shell?.onInputChange(sessionId, `${notes}\n\n${shell.getDraft(sessionId)}`)
    },
    // Repeats the nearest user message before the failure, and does nothing if there is none.
    onRetry(failure) {
      const before = messages.slice(0, messages.indexOf(failure))
      const message = before.findLast(({ role }) => role === 'user')
      if (!message) return
      const { id: messageId, content, attachments } = message
      // The turn runs again from there, so that the question doesn't stand there twice.
      const retry = { type: 'retryMessage', messageId } as const
      // Uses `tell` rather than `command`, because a failure here need not be shown: a plain text
      // question is then sent as a new message instead.
      tell(retry).catch((error: unknown) => {
        // A new message would lack the files, or say once more what has got there.
        if (attachments?.length || isConnectionLoss(error)) sayWhyNot(error, 'toast.couldNotEditMessage')
        else onSendMessage(content)
      })
      goOnWriting()
    },
  } satisfies TurnActions)
}
