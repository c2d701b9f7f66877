/*
 * Holds the message field of a chat with all that goes along with the next message, and decides
 * when it may be sent. Text lives in useInputText and files in useAttachments; Composer reads
 * their latest values when sending, and their rendered ones when drawing. Typing passes through
 * changeText and handleRichInput, keys through handleKeyDown, and Enter, the form and requests
 * from elsewhere meet in submitMessage. That function uses inlineMenus, declared further down,
 * which works because it is called only after the render.
 */
import { trimMessage } from '@lumet/core/trim-message'
import { parseMentions } from '@lumet/shared/mentions/bracket-mentions'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { cn } from '@lumet/ui/lib/cn'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useAtomValue } from 'jotai'
import { useRef, useState, type FormEvent, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { isUnsentChat, skillsAtom, sourcesAtom, workspaceSettingsAtom } from '@/atoms/page-cells'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useChat } from '@/contexts/chat-context'
import { useChatModel } from '@/hooks/use-chat-model'
import { useHasSession, useSessionField } from '@/hooks/use-session-field'
import { useSessionOptionsFor } from '@/hooks/use-session-options'
import { capitaliseFirst } from '@/lib/composer/capitalise-first'
import { focusConversation, turnConversationPage } from '@/lib/focus/focus-conversation'
import { shouldHandleScopedInputEvent } from '@/lib/composer/input-event-guards'
import { hasOpenOverlay } from '@/lib/focus/open-overlays'
import { getNextPermissionMode } from '@/lib/composer/permission-mode-cycle'
import { getConversationKey } from '@/lib/sessions/renamed-sessions'
import { applySmartTypography } from '@/lib/composer/smart-typography'
import { AttachmentPreview } from './attachments/AttachmentPreview'
import { useAttachments } from './attachments/use-attachments'
import { useFileDrop } from './attachments/use-file-drop'
import { KbCitationChips } from './citations/KbCitationChips'
import { findKeyAction } from './composer-keys'
import { FollowUpChips } from './FollowUpChips'
import { QueuedMessages } from './QueuedMessages'
import type { RichTextInputHandle } from './rich-text/rich-text-input-handle'
import { RichTextInput } from './rich-text/RichTextInput'
import { ComposerToolbar } from './toolbar/ComposerToolbar'
import { useComposerRequests } from './use-composer-requests'
import { useEnabledSources } from './use-enabled-sources'
import { useInlineMenus } from './use-inline-menus'
import { useInputPreferences } from './use-input-preferences'
import { useInputText } from './use-input-text'
import { usePlaceholderHints } from './use-placeholder-hints'
import { usePlanApproval } from './use-plan-approval'

/** Where a message is written. Each session has a composer of its own: nothing of one, not even undoing, gets to another. */
export function FreeFormInput() {
  // Another key makes React mount a new Composer, with fresh state and refs, instead of handing
  // the old one another session.
  return <Composer key={getConversationKey(useChat().sessionId)} />
}

function Composer() {
  const { t } = useTranslation()
  const { sessionId, sendMessage, changeSettings, followUps, isCompact, isDisabled, placeholder } = useChat()
  const { isFocusedPanel = false } = useAppShellContext()
  const isProcessing = useSessionField(sessionId, 'isProcessing') === true
  const skills = useAtomValue(skillsAtom)
  const sources = useAtomValue(sourcesAtom)
  const workspace = useAtomValue(windowWorkspaceAtom)
  const { permissionMode } = useSessionOptionsFor(sessionId)
  const enabledModes = useAtomValue(workspaceSettingsAtom)?.cyclablePermissionModes
  const { sendKey, spellCheck, autoCapitalisation } = useInputPreferences()
  const hints = usePlaceholderHints()
  const fieldRef = useRef<RichTextInputHandle>(null)
  // A compact chat has no field while the agent works. fieldRef is null then, so it must be read
  // with that in mind.
  const hasField = !(isCompact && isProcessing)
  const input = useInputText()
  const files = useAttachments()
  const [isDictating, setIsDictating] = useState(false)
  // A file that is still being read would be left behind, and so would what is being said.
  const canSendNow = useCanSend() && files.loadingCount === 0 && !isDictating
  const enabledSources = useEnabledSources()
  const { isDraggingOver, handlers: dropHandlers } = useFileDrop((dropped) => {
    if (!isDisabled) void files.add(dropped)
  })

  // Takes the text and files as arguments, since submitMessage asks about the latest and the
  // toolbar about the rendered ones. Blank text still passes with a file or a follow-up: two
  // spaces with no files and one follow-up can be sent, without the follow-up they can't.
  const canSend = (text: string, attachments: FileAttachment[]) =>
    canSendNow && (text.trim() !== '' || attachments.length > 0 || followUps.items.length > 0)

  // Checks for itself, as Enter and outside requests get here without the toolbar's button.
  // Nothing is cleared when the check fails, so the text and files stay for another try.
  const submitMessage = () => {
    const text = input.latest
    const attachments = files.getLatest()
    if (!canSend(text, attachments)) return
    // Comes before sendMessage, so that the call for the sources named in the text precedes the
    // message.
    enabledSources.enableMentioned(text)
    const slugs = skills.map(({ slug }) => slug)
    const mentioned = parseMentions(text, slugs, []).skills
    sendMessage(
      trimMessage(text),
      attachments.length > 0 ? attachments : undefined,
      mentioned.length > 0 ? mentioned : undefined,
    )
    // Goes to input.change and not through changeText, which would call disableRemoved for the
    // sources whose mentions vanish with the sent text.
    input.change('')
    files.clear()
    inlineMenus.close()
    // Not where it has the focus: the next key may lead elsewhere before the page is drawn.
    if (document.activeElement !== fieldRef.current?.element) {
      requestAnimationFrame(() => fieldRef.current?.focus())
    }
  }

  // disableRemoved needs the text from before and after, so it must run while input.latest still
  // holds the old one.
  const changeText = (text: string) => {
    enabledSources.disableRemoved(input.latest, text)
    input.change(text)
  }

  // Puts another text in place of the whole one. Without a cursor the selection is not touched
  // here; 0 is a valid cursor, hence the check for undefined.
  const replaceText = (text: string, cursor?: number) => {
    if (cursor !== undefined) fieldRef.current?.setSelectionRange(cursor, cursor)
    input.change(text)
    fieldRef.current?.focus()
  }

  const inlineMenus = useInlineMenus({
    fieldRef,
    replaceText,
    enableMentioned: (text) => enabledSources.enableMentioned(text),
  })

  // Runs for each input with the kind the browser gives it. Menus hear of everything but the
  // insertFrom kinds, while corrections follow plain typing alone. One input gets one correction
  // at most: if the first letter is capitalised, typography is skipped.
  const handleRichInput = (text: string, cursor: number, inputType: string) => {
    // What is pasted names nothing to pick: the next Enter sends it.
    if (inputType.startsWith('insertFrom')) inlineMenus.close()
    else inlineMenus.handleInputChange(text, cursor)
    // Only what is typed: undoing a sign must not bring it back.
    if (inputType !== 'insertText') return
    if (autoCapitalisation && capitaliseFirst(text) !== text) {
      // The cursor stays as it was, which fits only while capitalising leaves the length of the
      // text unchanged.
      replaceText(capitaliseFirst(text), cursor)
      return
    }
    const typography = applySmartTypography(text, cursor)
    if (!typography.replaced) return
    replaceText(typography.text, typography.cursor)
  }

  // Turning the conversation's page comes first and ends the handling. Where findKeyAction finds
  // no action, the key is left to the browser, so letters still get typed.
  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (turnConversationPage(event)) return
    const { key, shiftKey, metaKey, ctrlKey, altKey, nativeEvent } = event
    // The key that confirms a word may come right after the composition, marked by its code alone.
    const isComposing = nativeEvent.isComposing || nativeEvent.keyCode === 229
    const action = findKeyAction(
      { key, shiftKey, metaKey, ctrlKey, altKey, isComposing },
      { menu: inlineMenus.open, sendKey, hasOpenOverlay },
    )
    if (!action) return
    if (action === 'blur') {
      // No other key leads there, since Shift+Tab is taken here.
      focusConversation(event.currentTarget)
      return
    }
    event.preventDefault()
    if (action === 'send') {
      // An Enter that is still held has answered a question that stood here before.
      if (!event.repeat) submitMessage()
    } else if (action === 'next-mode') {
      event.stopPropagation()
      // The next mode is reckoned from the session's present one and the modes the workspace
      // settings list; enabledModes is undefined when there are no settings.
      changeSettings({ permissionMode: getNextPermissionMode(permissionMode, enabledModes) })
    } else inlineMenus.close()
  }

  // Requests may name a session or none. This session, the focus of the panel and that name decide
  // together whether this composer answers.
  const isForThis = (detail: { sessionId?: string }) =>
    shouldHandleScopedInputEvent({ sessionId, isFocusedPanel, targetSessionId: detail.sessionId })
  usePlanApproval(isForThis)
  useComposerRequests({
    isForThis,
    fieldRef,
    hasField,
    submit: submitMessage,
    // A disabled composer takes no files but still resolves; otherwise the promise waits until the
    // files are added.
    attach: async (pasted) => void (isDisabled || (await files.addPasted(pasted))),
  })

  // The preview is memoised, and callbacks made anew at each keystroke would make it draw again
  // each time.
  const stable = useStableCallbacks({
    onFiles: (chosen: File[]) => {
      void files.add(chosen)
      fieldRef.current?.focus()
    },
    onRemove: (index: number) => {
      files.remove(index)
      fieldRef.current?.focus()
    },
  })

  return (
    <form
      onSubmit={(event: FormEvent) => {
        // Forms in dialogs of the toolbar are heard here, too.
        if (event.target !== event.currentTarget) return
        // Without it the browser would submit the form itself and load a page.
        event.preventDefault()
        submitMessage()
      }}
      className={cn(
        'relative',
        isDraggingOver && 'rounded-[inherit] bg-accent/5 ring-2 ring-accent/60 ring-inset',
      )}
      {...dropHandlers}
    >
      {inlineMenus.menu}
      <KbCitationChips />
      <AttachmentPreview
        attachments={files.attachments}
        loadingCount={files.loadingCount}
        onRemove={stable.onRemove}
        disabled={isDisabled}
      />
      <FollowUpChips />
      <QueuedMessages />
      {hasField && (
        <RichTextInput
          ref={fieldRef}
          value={input.text}
          onChange={changeText}
          onInput={handleRichInput}
          onKeyDown={handleKeyDown}
          onPaste={(event) => !isDisabled && void files.addPasted(event.clipboardData.files)}
          onLongTextPaste={(text) => {
            files.addText(text)
            fieldRef.current?.focus()
          }}
          aria-label={t('chatInput.placeholder.typeMessage')}
          placeholder={placeholder ?? hints}
          disabled={isDisabled}
          skills={skills}
          sources={sources}
          slashCommandNames={inlineMenus.commandNames}
          workspaceId={workspace?.slug}
          spellCheck={spellCheck}
          data-tutorial="chat-input"
          className={cn('max-h-[min(40vh,400px)] overflow-y-auto px-4 py-3', !isCompact && 'min-h-[88px]')}
        />
      )}
      <ComposerToolbar
        attachmentCount={files.attachments.length}
        canSend={canSend(input.text, files.attachments)}
        onFiles={stable.onFiles}
        onDictating={setIsDictating}
      />
    </form>
  )
}

/** Not without the session's record: the text would be gone and nothing sent. Nor twice, while one is being made. */
function useCanSend(): boolean {
  const { sessionId, isDisabled } = useChat()
  const hasSession = useHasSession(sessionId)
  // A working agent alone doesn't block sending, as isProcessing counts only together with an
  // unsent chat. If both are true, the result is false; in a chat already sent, the other
  // conditions decide.
  const isMakingSession = useSessionField(sessionId, 'isProcessing') && isUnsentChat(sessionId)
  const hasWorkspace = useAtomValue(windowWorkspaceAtom) !== null
  const { isUnavailable } = useChatModel(sessionId)
  return hasSession && hasWorkspace && !isDisabled && !isUnavailable && !isMakingSession
}
