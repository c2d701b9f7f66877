import { parseMentions } from '@lumet/shared/mentions/bracket-mentions'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useImperativeHandle, useRef, type FormEvent, type KeyboardEvent } from 'react'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'
import { shouldHandleScopedInputEvent } from '@/lib/input-event-guards'
import { hasOpenOverlay } from '@/lib/open-overlays'
import { getNextPermissionMode } from '@/lib/permission-mode-cycle'
import { getConversationKey } from '@/lib/renamed-sessions'
import { applySmartTypography } from '@/lib/smart-typography'
import { AttachmentPreview } from './attachments/AttachmentPreview'
import { useAttachments } from './attachments/use-attachments'
import { useFileDrop } from './attachments/use-file-drop'
import { findKeyAction, type InlineMenuState } from './composer-keys'
import type { FreeFormInputProps } from './composer-props'
import { FollowUpChips } from './FollowUpChips'
import { QueuedMessages } from './QueuedMessages'
import type { RichTextInputHandle } from './rich-text/rich-text-input-handle'
import { RichTextInput } from './rich-text/RichTextInput'
import { InlineSlashCommand } from './slash-menu/InlineSlashCommand'
import type { SlashItem } from './slash-menu/slash-items'
import { useSlashMenu } from './slash-menu/use-slash-menu'
import { ComposerToolbar } from './toolbar/ComposerToolbar'
import { useComposerRequests } from './use-composer-requests'
import { useEnabledSources } from './use-enabled-sources'
import { useHeightReports } from './use-height-reports'
import { useInputPreferences } from './use-input-preferences'
import { useInputText } from './use-input-text'
import { usePlaceholderHints } from './use-placeholder-hints'
import { usePlanApproval } from './use-plan-approval'

const NONE: never[] = []

/** Where a message is written. Each session has a composer of its own: nothing of one, not even undoing, gets to another. */
export function FreeFormInput(props: FreeFormInputProps) {
  return <Composer key={props.sessionId && getConversationKey(props.sessionId)} {...props} />
}

function Composer({
  placeholder,
  disabled = false,
  isProcessing = false,
  onSubmit,
  onStop,
  inputRef,
  currentModel,
  onModelChange,
  thinkingLevel,
  permissionMode = 'ask',
  onPermissionModeChange,
  enabledModes,
  inputValue,
  onInputChange,
  queuedInputMessages = NONE,
  attachmentsValue = NONE,
  onAttachmentsChange,
  unstyled = false,
  onHeightChange,
  onFocusChange,
  sources = NONE,
  enabledSourceSlugs = NONE,
  onSourcesChange,
  skills = NONE,
  workspaceId,
  workingDirectory,
  onWorkingDirectoryChange,
  sessionId,
  disableSend = false,
  isEmptySession = false,
  followUpItems = NONE,
  onFollowUpClick,
  onFollowUpIndexClick,
  compactMode = false,
  currentConnection,
  connectionUnavailable = false,
  availableCommands = NONE,
  availableSkills = NONE,
  dataSourceControl,
}: FreeFormInputProps) {
  const shell = useOptionalAppShellContext()
  const isFocusedPanel = shell?.isFocusedPanel ?? false
  const { sendKey, spellCheck } = useInputPreferences()
  const hints = usePlaceholderHints()

  const areaRef = useRef<HTMLFormElement>(null)
  const fieldRef = useRef<RichTextInputHandle>(null)
  const hasField = !(compactMode && isProcessing)
  useImperativeHandle(inputRef, () => fieldRef.current!)

  const input = useInputText(inputValue, onInputChange)
  const files = useAttachments(attachmentsValue, onAttachmentsChange)
  const enabledSources = useEnabledSources(sources, enabledSourceSlugs, onSourcesChange)
  const { isDraggingOver, handlers: dropHandlers } = useFileDrop((dropped) => {
    if (!disabled) void files.add(dropped)
  })
  const slash = useSlashMenu({
    fieldRef,
    known: { commands: availableCommands, skills: availableSkills },
    sessionId,
    session: {
      workspaceId,
      workingDirectory,
      llmConnection: currentConnection,
      model: currentModel,
      permissionMode,
      thinkingLevel,
      enabledSourceSlugs,
    },
    canChangeFolder: !!onWorkingDirectoryChange,
  })
  useHeightReports(areaRef, onHeightChange, hasField)

  const hasContent = input.text.trim() !== '' || files.attachments.length > 0 || followUpItems.length > 0
  const canSend = hasContent && !disabled && !disableSend

  const submitMessage = () => {
    const text = input.latest
    const attachments = files.latest
    const isEmpty = !text.trim() && attachments.length === 0 && followUpItems.length === 0
    if (isEmpty || disabled || disableSend) return
    enabledSources.enableMentioned(text)
    const slugs = skills.map(({ slug }) => slug)
    const mentioned = parseMentions(text, slugs, []).skills
    onSubmit(
      text.trim(),
      attachments.length > 0 ? attachments : undefined,
      mentioned.length > 0 ? mentioned : undefined,
    )
    input.changeNow('')
    files.clear()
    slash.close()
    requestAnimationFrame(() => fieldRef.current?.focus())
  }

  const changeText = (text: string) => {
    enabledSources.disableRemoved(input.latest, text)
    input.change(text)
  }

  const replaceText = (text: string, cursor?: number) => {
    if (cursor !== undefined) fieldRef.current?.setSelectionRange(cursor, cursor)
    input.change(text)
    fieldRef.current?.focus()
  }

  const pickSlashItem = (item: SlashItem) => {
    const { text, cursor } = slash.pick(item)
    replaceText(text, cursor)
    if (item.type === 'folder') onWorkingDirectoryChange?.(item.id)
  }

  const handleRichInput = (text: string, cursor: number, inputType: string) => {
    slash.handleInputChange(text, cursor)
    // Only what is typed: undoing a sign must not bring it back.
    if (inputType !== 'insertText') return
    const typography = applySmartTypography(text, cursor)
    if (!typography.replaced) return
    replaceText(typography.text, typography.cursor)
  }

  const menus: InlineMenuState[] = [slash]

  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key, shiftKey, metaKey, ctrlKey, altKey, nativeEvent } = event
    // The key that confirms a word may come right after the composition, marked by its code alone.
    const isComposing = nativeEvent.isComposing || nativeEvent.keyCode === 229
    const action = findKeyAction(
      { key, shiftKey, metaKey, ctrlKey, altKey, isComposing },
      { menus, sendKey, canChangeMode: !!onPermissionModeChange, hasOpenOverlay },
    )
    if (!action) return
    if (action === 'blur') {
      fieldRef.current?.blur()
      return
    }
    event.preventDefault()
    if (action === 'send') submitMessage()
    else if (action === 'next-mode') {
      event.stopPropagation()
      onPermissionModeChange?.(getNextPermissionMode(permissionMode, enabledModes))
    } else action.close.close()
  }

  const isForThis = (detail: { sessionId?: string }) =>
    shouldHandleScopedInputEvent({ sessionId, isFocusedPanel, targetSessionId: detail.sessionId })
  usePlanApproval({
    sessionId,
    isForThis,
    permissionMode,
    onPermissionModeChange,
    onSubmit,
    getDraft: () => input.latest,
    clearDraft: () => input.changeNow(''),
  })
  useComposerRequests({
    sessionId,
    isForThis,
    fieldRef,
    hasField,
    submit: submitMessage,
    attach: async (pasted) => void (disabled || (await files.addPasted(pasted))),
  })

  const stable = useStableCallbacks({
    onModelChange,
    onPermissionModeChange,
    onFollowUpClick,
    onFollowUpIndexClick,
    onFiles: (chosen: File[]) => {
      void files.add(chosen)
      fieldRef.current?.focus()
    },
    onRemove: (index: number) => files.remove(index),
    onStop: () => onStop?.(),
  })

  return (
    <form
      ref={areaRef}
      onSubmit={(event: FormEvent) => {
        event.preventDefault()
        submitMessage()
      }}
      className={cn(
        'relative',
        !unstyled && 'rounded-[16px] bg-input shadow-middle',
        isDraggingOver && 'rounded-[inherit] bg-accent/5 ring-2 ring-accent/60 ring-inset',
      )}
      {...dropHandlers}
    >
      <InlineSlashCommand menu={slash} onPick={pickSlashItem} />
      <AttachmentPreview
        attachments={files.attachments}
        loadingCount={files.loadingCount}
        onRemove={stable.onRemove}
        disabled={disabled}
      />
      <FollowUpChips
        items={followUpItems}
        onFollowUpClick={stable.onFollowUpClick}
        onFollowUpIndexClick={stable.onFollowUpIndexClick}
      />
      <QueuedMessages messages={queuedInputMessages} />
      {hasField && (
        <RichTextInput
          ref={fieldRef}
          value={input.text}
          onChange={changeText}
          onInput={handleRichInput}
          onKeyDown={handleKeyDown}
          onPaste={(event) => !disabled && void files.addPasted(event.clipboardData.files)}
          onLongTextPaste={(text) => {
            files.addText(text)
            fieldRef.current?.focus()
          }}
          onFocus={() => onFocusChange?.(true)}
          onBlur={() => onFocusChange?.(false)}
          placeholder={placeholder ?? hints}
          disabled={disabled}
          skills={skills}
          sources={sources}
          slashCommandNames={slash.commandNames}
          workspaceId={shell?.activeWorkspaceSlug ?? undefined}
          spellCheck={spellCheck}
          data-tutorial="chat-input"
          className={cn('max-h-[min(40vh,400px)] overflow-y-auto px-4 py-3', !compactMode && 'min-h-[88px]')}
        />
      )}
      <ComposerToolbar
        compactMode={compactMode}
        connectionUnavailable={connectionUnavailable}
        currentConnection={currentConnection}
        currentModel={currentModel}
        dataSourceControl={dataSourceControl}
        disabled={disabled}
        isEmptySession={isEmptySession}
        isProcessing={isProcessing}
        permissionMode={permissionMode}
        sessionId={sessionId}
        workspaceId={workspaceId}
        attachmentCount={files.attachments.length}
        canSend={canSend}
        onModelChange={stable.onModelChange}
        onPermissionModeChange={stable.onPermissionModeChange}
        onFiles={stable.onFiles}
        onStop={stable.onStop}
      />
    </form>
  )
}
