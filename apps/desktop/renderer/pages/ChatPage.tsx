import { Button } from '@lumet/ui/controls/Button'
import { CircleAlert, Flag } from 'lucide-react'
import { memo, useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SessionMeta } from '@/atoms/session-meta'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { SqlConsole } from '@/components/chat/SqlConsole'
import { RenameSessionDialog } from '@/components/session-list/RenameSessionDialog'
import { SessionMenu } from '@/components/session-list/SessionMenu'
import {
  useActiveWorkspace,
  useAppShellContext,
  usePendingCredential,
  usePendingPermission,
} from '@/contexts/app-shell-context'
import { useQueuedMessages } from '@/hooks/use-queued-messages'
import { useSessionOptionsFor } from '@/hooks/use-session-options'
import { dispatchFocusInputEvent } from '@/lib/focus-input-events'
import { getConversationKey } from '@/lib/renamed-sessions'
import { rendererPerf } from '@/lib/renderer-perf'
import { getSessionTitle } from '@/lib/session-title'
import { openSessionFile } from './chat/open-session-file'
import { useEngineCapabilities } from './chat/use-engine-capabilities'
import { useMessageLoading } from './chat/use-message-loading'
import { useSessionDraft } from './chat/use-session-draft'
import { useSessionModel } from './chat/use-session-model'
import { useShownSession, type ShownSession } from './chat/use-shown-session'
import { useViewingReport } from './chat/use-viewing-report'

export interface ChatPageProps {
  sessionId: string
}

/** The page of one session. */
export const ChatPage = memo(function ChatPage({ sessionId }: ChatPageProps) {
  return <SessionPage key={getConversationKey(sessionId)} sessionId={sessionId} />
})

function SessionPage({ sessionId }: ChatPageProps) {
  const { t } = useTranslation()
  const shown = useShownSession(sessionId)
  const loading = useMessageLoading(sessionId)
  const { full, meta, session } = shown
  const named = [full, meta].find((record) => record?.name) ?? session
  const isFlagged = full?.isFlagged || meta?.isFlagged
  const isBusy = full?.isAsyncOperationOngoing || meta?.isAsyncOperationOngoing
  useSwitchMarks(sessionId, full !== null, !shown.isLoading)

  return (
    <>
      <SessionHeader
        title={named ? getSessionTitle(named) : t('chat.session')}
        isFlagged={isFlagged}
        isBusy={isBusy}
        meta={meta}
      />
      {session && loading.error && !full?.messages.length ? (
        <Notice title={t('common.errorLoadingContent')} text={loading.error}>
          <Button onClick={loading.retry}>{t('common.retry')}</Button>
        </Notice>
      ) : session ? (
        <SessionChat sessionId={sessionId} shown={shown} />
      ) : (
        shown.isMissing && <Notice title={t('chat.sessionNoLongerExists')} />
      )}
      <SqlConsole />
    </>
  )
}

interface SessionHeaderProps {
  title: string
  isFlagged?: boolean
  isBusy?: boolean
  /** With it, the title opens the session's menu. */
  meta: SessionMeta | undefined
}

const SessionHeader = memo(function SessionHeader({ title, isFlagged, isBusy, meta }: SessionHeaderProps) {
  const [isRenaming, setRenaming] = useState(false)
  const { leadingAction, rightSidebarButton } = useAppShellContext()
  return (
    <>
      <PanelHeader
        title={title}
        titleMenu={
          meta && (
            <SessionMenu session={meta} onRename={() => setRenaming(true)} hideShareAction hideStatusAction />
          )
        }
        badge={isFlagged && <Flag className="size-3 shrink-0 fill-current text-info-text" />}
        leadingAction={leadingAction}
        rightSidebarButton={rightSidebarButton}
        isRegeneratingTitle={isBusy}
      />
      {isRenaming && meta && (
        <RenameSessionDialog
          session={meta}
          onClose={() => setRenaming(false)}
          restoreFocus={() => dispatchFocusInputEvent({ sessionId: meta.id })}
        />
      )}
    </>
  )
})

function SessionChat({ sessionId, shown }: { sessionId: string; shown: ShownSession }) {
  const { t } = useTranslation()
  const shell = useAppShellContext()
  const { activeWorkspaceId, isFocusedPanel, isSearchModeActive } = shell
  const { full, session } = shown
  const workspace = useActiveWorkspace()
  const draft = useSessionDraft(sessionId)
  const { options, setOption, setPermissionMode } = useSessionOptionsFor(sessionId)
  const model = useSessionModel(sessionId, full)
  const workingDirectory = session?.workingDirectory
  const displaySession = useEngineCapabilities(session, workingDirectory, model.connectionSlug)
  useViewingReport(sessionId, full !== null)

  const openFile = useCallback(
    (path: string) =>
      void openSessionFile(
        window.desktopApi,
        path,
        workingDirectory || workspace?.rootPath,
        shell.onOpenFile,
      ),
    [workingDirectory, workspace?.rootPath, shell.onOpenFile],
  )
  return (
    <ChatDisplay
      ref={isFocusedPanel === false ? undefined : shell.chatDisplayRef}
      session={displaySession}
      onSendMessage={(...message) => shell.onSendMessage(sessionId, ...message)}
      onOpenFile={openFile}
      onOpenUrl={shell.onOpenUrl}
      currentModel={model.model}
      onModelChange={model.changeModel}
      onConnectionChange={model.changeConnection}
      pendingPermission={usePendingPermission(sessionId)}
      onRespondToPermission={shell.onRespondToPermission}
      pendingCredential={usePendingCredential(sessionId)}
      onRespondToCredential={shell.onRespondToCredential}
      thinkingLevel={options.thinkingLevel}
      onThinkingLevelChange={(level) => setOption('thinkingLevel', level)}
      permissionMode={options.permissionMode}
      onPermissionModeChange={setPermissionMode}
      enabledModes={shell.enabledModes}
      inputValue={draft.text}
      onInputChange={draft.changeText}
      queuedInputMessages={useQueuedMessages(sessionId)}
      attachmentsValue={draft.attachments}
      onAttachmentsChange={draft.changeAttachments}
      sources={shell.enabledSources}
      onSourcesChange={(slugs) => shell.onSessionSourcesChange?.(sessionId, slugs)}
      skills={shell.skills}
      labels={shell.labels}
      onLabelsChange={(labels) => shell.onSessionLabelsChange?.(sessionId, labels)}
      sessionStatuses={shell.sessionStatuses}
      onSessionStatusChange={(status) => shell.onSessionStatusChange(sessionId, status)}
      workspaceId={activeWorkspaceId ?? undefined}
      workingDirectory={workingDirectory}
      onWorkingDirectoryChange={(dir) => {
        if (full) void window.desktopApi.sessionCommand(sessionId, { type: 'updateWorkingDirectory', dir })
      }}
      sessionFolderPath={full?.sessionFolderPath}
      messagesLoading={shown.isLoading}
      // Otherwise the text would be gone and nothing sent.
      disableSend={!full || !activeWorkspaceId}
      searchQuery={shell.sessionListSearchQuery}
      isSearchModeActive={isSearchModeActive}
      onMatchInfoChange={shell.onChatMatchInfoChange}
      connectionUnavailable={model.isUnavailable}
      compactMode={shell.isCompactMode}
      emptyStateLabel={t('chat.emptyTitle')}
    />
  )
}

function Notice({ title, text, children }: { title: string; text?: string; children?: React.ReactNode }) {
  return (
    <div role="alert" className="m-auto flex max-w-md flex-col items-center gap-3 p-6 text-center text-sm">
      <CircleAlert className="size-6 text-muted-foreground" />
      <p className="text-base font-medium">{title}</p>
      {text && <p className="wrap-anywhere text-muted-foreground">{text}</p>}
      {children}
    </div>
  )
}

/** For the measuring of how long a change to another session takes. */
function useSwitchMarks(sessionId: string, isPresent: boolean, isReady: boolean): void {
  useLayoutEffect(() => rendererPerf.markSessionSwitch(sessionId, 'panel.mounted'), [sessionId])
  useEffect(() => {
    if (isPresent) rendererPerf.markSessionSwitch(sessionId, 'session.loaded')
  }, [sessionId, isPresent])
  useEffect(() => {
    if (!isPresent || !isReady) return
    rendererPerf.markSessionSwitch(sessionId, 'data.ready')
    const frame = requestAnimationFrame(() => rendererPerf.endSessionSwitch(sessionId))
    return () => cancelAnimationFrame(frame)
  }, [sessionId, isPresent, isReady])
}
