import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { lazy, Suspense, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { FollowUpInputItem } from '@/components/composer/composer-props'
import { useInputPreferences } from '@/components/composer/use-input-preferences'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { DataSourceIndicator } from '@/components/warehouse/DataSourceIndicator'
import { useSteady } from '@/hooks/use-steady'
import { getConversationKey } from '@/lib/renamed-sessions'
import type { ChatDisplayProps } from './chat-display-props'
import { getLatestContextUsageReport } from './context-usage'
import { ChatInputZone } from './input-zone/ChatInputZone'
import { toStructuredInput, type StructuredResponse } from './input-zone/structured-input'
import type { OverlayState } from './overlay-state'
import { ProcessingIndicator } from './ProcessingIndicator'
import { Transcript, type WantedAnswer } from './Transcript'
import { useFollowUps } from './use-follow-ups'
import { useTurnActions } from './use-turn-actions'

const TranscriptOverlay = lazy(() => import('./TranscriptOverlay'))

/** One session's conversation with its composer. It holds nothing of the session: all comes from its caller. */
export function ChatDisplay({ session, ...props }: ChatDisplayProps) {
  return session && <Conversation key={getConversationKey(session.id)} session={session} {...props} />
}

function Conversation(props: Omit<ChatDisplayProps, 'session'> & { session: Session }) {
  const { session, compactMode = false, messagesLoading = false, isSearchModeActive } = props
  const { id: sessionId, messages, isProcessing, currentStatus } = session
  const { sendKey } = useInputPreferences()
  const followUps = useFollowUps(session)
  const [overlay, setOverlay] = useState<OverlayState>()
  const [wantedAnswer, setWantedAnswer] = useState<WantedAnswer>()
  const structuredInput = useMemo(
    () => toStructuredInput(props.pendingPermission, props.pendingCredential),
    [props.pendingPermission, props.pendingCredential],
  )

  const send = (message: string, attachments?: FileAttachment[], skillSlugs?: string[]) =>
    props.onSendMessage(followUps.takeAlong(message), attachments, skillSlugs)
  const actions = useTurnActions(session, {
    onSendMessage: props.onSendMessage,
    onOpenFile: props.onOpenFile,
    onOpenUrl: props.onOpenUrl,
    onOpenOverlay: setOverlay,
    onSaveAndSendFollowUp: (_messageId: string, annotation: AnnotationV1) =>
      props.onSendMessage(followUps.takeAlong('', annotation)),
    onRespondToCredential: props.onRespondToCredential,
  })
  const want = (item: FollowUpInputItem, anchor?: { x: number; y: number }) =>
    setWantedAnswer(({ nonce } = { messageId: '', nonce: 0 }) => {
      const { messageId, annotationId } = item
      const wanted = { messageId, nonce: nonce + 1 }
      if (!anchor) return wanted
      const request = { ...wanted, annotationId, mode: 'view' as const, anchorX: anchor.x, anchorY: anchor.y }
      return { ...wanted, request }
    })

  const { onSessionStatusChange, ...callbacks } = useStableCallbacks({
    onSubmit: send,
    onStop: (silent = false) => void window.desktopApi.cancelProcessing(sessionId, silent),
    onStructuredResponse: (response: StructuredResponse) => respond(props, sessionId, response),
    onFollowUpClick: (item: FollowUpInputItem, anchor = { x: innerWidth / 2, y: innerHeight / 2 }) =>
      want(item, anchor),
    onFollowUpIndexClick: (item: FollowUpInputItem) => want(item),
    onModelChange: props.onModelChange,
    onConnectionChange: props.onConnectionChange,
    onThinkingLevelChange: props.onThinkingLevelChange,
    onPermissionModeChange: props.onPermissionModeChange,
    onSessionStatusChange: props.onSessionStatusChange,
    onInputChange: props.onInputChange,
    onAttachmentsChange: props.onAttachmentsChange,
    onSourcesChange: props.onSourcesChange,
    onWorkingDirectoryChange: props.onWorkingDirectoryChange,
  })
  const { onPermissionModeChange } = callbacks
  const { permissionMode, sessionStatuses, workspaceId } = props
  const { sessionStatus } = session
  const optionBadges = useMemo(
    () =>
      !compactMode && (
        <ActiveOptionBadges
          sessionId={sessionId}
          workspaceId={workspaceId}
          permissionMode={permissionMode}
          onPermissionModeChange={onPermissionModeChange}
          sessionStatuses={sessionStatuses}
          currentSessionStatus={sessionStatus}
          onSessionStatusChange={onSessionStatusChange}
        />
      ),
    [
      compactMode,
      sessionId,
      workspaceId,
      permissionMode,
      onPermissionModeChange,
      sessionStatuses,
      sessionStatus,
      onSessionStatusChange,
    ],
  )
  const { fixedDataSourceId } = props
  const { dataSourceId } = session
  const dataSourceControl = useMemo(
    () =>
      workspaceId && (
        <DataSourceIndicator
          workspaceId={workspaceId}
          sessionId={sessionId}
          sessionDataSourceId={dataSourceId}
          fixedDataSourceId={fixedDataSourceId}
        />
      ),
    [workspaceId, sessionId, dataSourceId, fixedDataSourceId],
  )
  const isEmpty = messages.length === 0
  const inputProps = useSteady({
    ...callbacks,
    structuredInput,
    isProcessing,
    isEmptySession: isEmpty,
    contextStatus: useContextStatus(session),
    followUpItems: followUps.items,
    textareaRef: props.textareaRef,
    placeholder: props.placeholder,
    disabled: props.disabled,
    disableSend: props.disableSend || props.connectionUnavailable,
    connectionUnavailable: props.connectionUnavailable,
    currentModel: props.currentModel,
    currentConnection: session.llmConnection,
    thinkingLevel: props.thinkingLevel,
    permissionMode: props.permissionMode,
    enabledModes: props.enabledModes,
    inputValue: props.inputValue,
    queuedInputMessages: props.queuedInputMessages,
    attachmentsValue: props.attachmentsValue,
    sources: props.sources,
    enabledSourceSlugs: session.enabledSourceSlugs,
    skills: props.skills,
    workspaceId: props.workspaceId,
    dataSourceControl,
    workingDirectory: props.workingDirectory,
    sessionFolderPath: props.sessionFolderPath,
    currentSessionStatus: session.sessionStatus ?? 'todo',
    availableCommands: session.availableCommands,
    availableSkills: session.availableSkills,
  })

  const isNew = isEmpty && !messagesLoading && !isProcessing && !structuredInput
  return (
    <div className={cn('flex min-h-0 flex-1 flex-col', isNew && !compactMode && 'justify-center pb-[12vh]')}>
      {isNew ? (
        <EmptyState {...props} />
      ) : messagesLoading ? (
        <Loading isProcessing={isProcessing} statusMessage={currentStatus?.message} />
      ) : (
        <Transcript
          messages={messages}
          isProcessing={isProcessing}
          statusMessage={currentStatus?.message}
          sessionId={sessionId}
          sessionFolderPath={session.sessionFolderPath}
          compactMode={compactMode}
          sendMessageKey={sendKey}
          actions={actions}
          wantedAnswer={wantedAnswer}
          searchQuery={isSearchModeActive ? props.searchQuery : undefined}
          searchHandle={props.ref}
          onMatchInfoChange={props.onMatchInfoChange}
        />
      )}
      <ChatInputZone
        sessionId={sessionId}
        compactMode={compactMode}
        optionBadges={optionBadges}
        inputProps={inputProps}
      />
      {overlay && (
        <Suspense>
          <TranscriptOverlay
            overlay={overlay}
            onClose={() => setOverlay(undefined)}
            onOpenFile={props.onOpenFile}
            onOpenUrl={props.onOpenUrl}
          />
        </Suspense>
      )}
    </div>
  )
}

function EmptyState({
  compactMode,
  emptyStateTitle,
  emptyStateLabel,
}: ChatDisplayProps | Omit<ChatDisplayProps, 'session'>) {
  const { t } = useTranslation()
  if (!compactMode) {
    return (
      emptyStateTitle !== null && (
        <h2 className="animate-rise-in px-6 pb-6 text-center text-2xl font-semibold tracking-tight text-balance select-none">
          {emptyStateTitle ?? t('chat.emptyTitle')}
        </h2>
      )
    )
  }
  return (
    <div className="m-auto p-6 text-center text-sm text-muted-foreground select-none">
      <p className="text-base font-medium text-foreground">
        {emptyStateLabel ?? t('editPopover.whatToChange')}
      </p>
      {!emptyStateLabel && <p className="mt-1">{t('editPopover.justDescribe')}</p>}
    </div>
  )
}

function Loading({ isProcessing, statusMessage }: { isProcessing: boolean; statusMessage?: string }) {
  return (
    <div aria-busy className="flex min-h-0 flex-1 flex-col px-4 pb-8">
      <Spinner className="m-auto size-5 text-muted-foreground" />
      {isProcessing && <ProcessingIndicator statusMessage={statusMessage} />}
    </div>
  )
}

/** The agent's own report is more exact than what was counted. */
function useContextStatus({ messages, currentStatus, tokenUsage }: Session) {
  const report = useMemo(() => getLatestContextUsageReport(messages), [messages])
  return useSteady({
    isCompacting: currentStatus?.statusType === 'compacting',
    inputTokens: report?.inputTokens ?? tokenUsage?.inputTokens,
    contextWindow: report?.contextWindow ?? tokenUsage?.contextWindow,
    usagePercent: report?.usagePercent,
    inputTokensDisplay: report?.inputTokensDisplay,
    contextWindowDisplay: report?.contextWindowDisplay,
  })
}

/** The ids come from the request that waits: a card may answer late. */
function respond(
  props: Pick<
    ChatDisplayProps,
    'pendingPermission' | 'onRespondToPermission' | 'pendingCredential' | 'onRespondToCredential'
  >,
  sessionId: string,
  response: StructuredResponse,
): Promise<unknown> | undefined {
  const { pendingPermission, pendingCredential } = props
  if (response.type === 'credential') {
    return (
      pendingCredential && props.onRespondToCredential?.(sessionId, pendingCredential.requestId, response)
    )
  }
  if (!pendingPermission) return undefined
  const answer = (allowed: boolean, alwaysAllow = false, options?: Record<string, unknown>) =>
    props.onRespondToPermission?.(sessionId, pendingPermission.requestId, allowed, alwaysAllow, options)
  if (response.type === 'permission') return answer(response.allowed, response.alwaysAllow)
  if (response.type === 'admin_approval') {
    return answer(response.approved, false, { rememberForMinutes: response.rememberForMinutes })
  }
  return answer(!response.cancelled, false, response.answers && { answers: response.answers })
}
