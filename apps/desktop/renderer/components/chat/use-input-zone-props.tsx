/*
 * Gathers what the chat's input needs from the session, the display's props and the caller's
 * handlers. The handlers go through useStableCallbacks first, because the badges built after them
 * list two of them as memo dependencies. Badges, data source control and structured input are
 * memoized on single fields rather than on the whole session, so a new messages array alone does
 * not rebuild them. Most of it then meets in one object that goes through useSteady.
 */
import type { Session } from '@lumet/shared/sessions/session-projection'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useMemo } from 'react'
import type { FollowUpInputItem } from '@/components/composer/composer-props'
import { ActiveOptionBadges } from '@/components/session-options/ActiveOptionBadges'
import { DataSourceIndicator } from '@/components/warehouse/DataSourceIndicator'
import { useSteady } from '@/hooks/use-steady'
import type { ChatDisplayProps } from './chat-display-props'
import { answerRequest } from './input-zone/answer-request'
import type { ChatInputZoneProps } from './input-zone/ChatInputZone'
import { toStructuredInput, type StructuredResponse } from './input-zone/structured-input'
import { useContextStatus } from './use-context-status'

export interface InputZoneSources {
  onSubmit: (message: string, attachments?: FileAttachment[], skillSlugs?: string[]) => void
  followUpItems: FollowUpInputItem[]
  /** Shows a note's passage; with a point, the note itself beside it. */
  onShowFollowUp: (item: FollowUpInputItem, anchor?: { x: number; y: number }) => void
}

/** What the input zone takes. It stays the same while text streams, so that the composer is not drawn again for it. */
export function useInputZoneProps(
  session: Session,
  props: Omit<ChatDisplayProps, 'session'>,
  { onSubmit, followUpItems, onShowFollowUp }: InputZoneSources,
): ChatInputZoneProps {
  const { id: sessionId } = session
  const { compactMode = false } = props
  // Built again only when one of the two requests changes, so that the input props do not get a
  // new object on each render.
  const structuredInput = useMemo(
    () => toStructuredInput(props.pendingPermission, props.pendingCredential),
    [props.pendingPermission, props.pendingCredential],
  )
  // The session status handler is taken out because only the badges use it; what stays in
  // callbacks is spread into the input props.
  const { onSessionStatusChange, ...callbacks } = useStableCallbacks({
    onSubmit,
    // Called without an argument, the stop is not silent.
    onStop: (silent = false) => void window.desktopApi.cancelProcessing(sessionId, silent),
    onStructuredResponse: (response: StructuredResponse) => answerRequest(props, sessionId, response),
    // Without a point the note opens at the middle of the window: 1200 by 800 gives x 600, y 400.
    // The size is read at the click, not at render.
    onFollowUpClick: (item: FollowUpInputItem, anchor = { x: innerWidth / 2, y: innerHeight / 2 }) =>
      onShowFollowUp(item, anchor),
    // Passes the item alone, so that without a point only the passage is shown.
    onFollowUpIndexClick: (item: FollowUpInputItem) => onShowFollowUp(item),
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
  // Without a workspace id no indicator is made, and the empty value itself is the result.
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
  // Messages are reduced to whether there are any: going from 5 to 6 leaves isEmptySession false,
  // while the array itself would differ with each streamed piece. useContextStatus is a hook, so
  // this object must be built on every render, not behind a condition.
  const inputProps = useSteady({
    ...callbacks,
    structuredInput,
    isProcessing: session.isProcessing,
    isEmptySession: session.messages.length === 0,
    contextStatus: useContextStatus(session),
    followUpItems,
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
  // This outer object is new on each call; what stays the same is its parts, so they have to be
  // compared one by one.
  return { sessionId, compactMode, optionBadges, inputProps }
}
