import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useAtom, useAtomValue } from 'jotai'
import { useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { NEW_SESSION_DRAFT_ID, newSessionDraftAtom } from '@/atoms/page-cells'
import { PanelHeader } from '@/components/ui/PanelHeader'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { SqlConsole } from '@/components/chat/SqlConsole'
import type { RichTextInputHandle } from '@/components/composer/rich-text/rich-text-input-handle'
import { useActiveWorkspace, useAppShellContext } from '@/contexts/app-shell-context'
import { useSteady } from '@/hooks/use-steady'
import { orvanCapabilitiesFromSkills } from '@/atoms/orvan-capability-cache'
import type { SessionFilter } from '@/navigation/navigation-types'
import { useEngineCapabilities } from './chat/use-engine-capabilities'
import { useFirstSend } from './chat/use-first-send'
import { useNewSessionChoices } from './chat/use-new-session-choices'

export interface DraftChatPageProps {
  /** Of the list beside it: the new session shall stand in it. */
  filter?: SessionFilter
}

/** The page of a chat that begins with its first message. Until then there is no session. */
export function DraftChatPage({ filter }: DraftChatPageProps) {
  const { t } = useTranslation()
  const { leadingAction, rightSidebarButton } = useAppShellContext()
  const { nonce } = useAtomValue(newSessionDraftAtom)
  return (
    <>
      <PanelHeader
        title={t('session.newSession')}
        leadingAction={leadingAction}
        rightSidebarButton={rightSidebarButton}
      />
      <DraftChat key={JSON.stringify([nonce, filter])} filter={filter} />
      <SqlConsole />
    </>
  )
}

function DraftChat({ filter }: DraftChatPageProps) {
  const { t } = useTranslation()
  const shell = useAppShellContext()
  const { activeWorkspaceId } = shell
  const [{ input, nonce }, setDraft] = useAtom(newSessionDraftAtom)
  const [attachments, setAttachments] = useState<FileAttachment[]>([])
  const { options, shown, connectionSlug, choose } = useNewSessionChoices(filter)
  const field = useRef<RichTextInputHandle>(null)
  const { message, send } = useFirstSend({ createOptions: options, field, setAttachments })
  const session = useDraftSession(
    { ...shown, isProcessing: message !== undefined },
    useMemo(() => (message ? [message] : []), [message]),
    connectionSlug,
  )

  const changeModel = (model: string, llmConnection = connectionSlug) => {
    choose({ model, llmConnection })
    shell.onOptimisticDefaultModelChange(model, llmConnection)
    if (!activeWorkspaceId) return
    const { debugLog, setSessionModel } = window.desktopApi
    setSessionModel(NEW_SESSION_DRAFT_ID, activeWorkspaceId, model, llmConnection).catch((error: unknown) =>
      debugLog('[DraftChatPage] Failed to persist draft model selection:', String(error)),
    )
  }
  return (
    <ChatDisplay
      session={session}
      onSendMessage={(...message) => void send(...message)}
      onOpenFile={shell.onOpenFile}
      onOpenUrl={shell.onOpenUrl}
      currentModel={shown.model}
      onModelChange={changeModel}
      onConnectionChange={(llmConnection) => choose({ llmConnection })}
      thinkingLevel={shown.thinkingLevel}
      onThinkingLevelChange={(thinkingLevel) => choose({ thinkingLevel })}
      permissionMode={shown.permissionMode}
      onPermissionModeChange={(permissionMode) => {
        choose({ permissionMode })
        shell.onSessionOptionsChange(NEW_SESSION_DRAFT_ID, { permissionMode })
      }}
      enabledModes={shell.enabledModes}
      inputValue={input}
      // A composer that goes says its last word, which belongs to no new draft.
      onInputChange={(input) => setDraft((draft) => (draft.nonce === nonce ? { ...draft, input } : draft))}
      textareaRef={field}
      attachmentsValue={attachments}
      onAttachmentsChange={setAttachments}
      sources={shell.enabledSources}
      onSourcesChange={(enabledSourceSlugs) => choose({ enabledSourceSlugs })}
      skills={shell.skills}
      labels={shell.labels}
      onLabelsChange={(labels) => choose({ labels })}
      workspaceId={activeWorkspaceId ?? undefined}
      workingDirectory={shown.workingDirectory}
      onWorkingDirectoryChange={(workingDirectory) => choose({ workingDirectory })}
      disableSend={message !== undefined || !activeWorkspaceId}
      compactMode={shell.isCompactMode}
      emptyStateLabel={t('chat.emptyTitle')}
    />
  )
}

/** The chat as a session that does not exist yet. */
function useDraftSession(
  fields: Partial<Session> & Pick<Session, 'isProcessing'>,
  messages: Session['messages'],
  connectionSlug: string | undefined,
): Session | null {
  const { activeWorkspaceId, llmConnections, skills } = useAppShellContext()
  const workspace = useActiveWorkspace()
  const session: Session = useSteady({
    ...fields,
    id: NEW_SESSION_DRAFT_ID,
    workspaceId: activeWorkspaceId ?? '',
    workspaceName: workspace?.name ?? '',
    workspaceRootPath: workspace?.rootPath ?? '',
    messages,
  })
  const known = useEngineCapabilities(session, session.workingDirectory, connectionSlug)
  const isEngine = llmConnections.some(
    ({ slug, providerType }) => slug === connectionSlug && providerType === 'orvan',
  )
  return useMemo(
    () =>
      known === session && isEngine && skills
        ? { ...session, availableSkills: orvanCapabilitiesFromSkills(skills).availableSkills }
        : known,
    [known, session, isEngine, skills],
  )
}
