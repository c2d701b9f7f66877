/*
 * Shows one of three things in an edit popover. With a session it is a compact chat; without one
 * it is a request form, which starts either a hidden session here or a chat elsewhere, as
 * `inlineExecution` says. The session's id lives with the parent: `startHere` reports it through
 * `onSessionChange`, and the next render swaps the form for the chat.
 */
import { usePlatform } from '@lumet/ui/lib/platform-actions'
import { useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { ChatDisplay } from '@/components/chat/ChatDisplay'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SendMessage } from '@/contexts/chat-context'
import { useNavigation } from '@/navigation/navigation-context'
import { routes } from '@/navigation/routes'
import type { EditConfig } from './edit-configs'
import { buildEditPrompt } from './edit-prompt'
import { EditRequestForm } from './EditRequestForm'

interface EditPanelProps extends EditConfig {
  defaultValue?: string
  isAddition?: boolean
  offersFile?: boolean
  sessionId: string | undefined
  onSessionChange: (sessionId: string) => void
  onClose: () => void
}

/** Hands the request to an agent: to one whose work is seen here, or to one in a chat of its own. */
export function EditPanel(props: EditPanelProps) {
  // The rest is the `EditConfig` part of the props.
  const { defaultValue, isAddition, offersFile, sessionId, onSessionChange, onClose, ...config } = props
  const { context, displayLabel, example, inlineExecution } = config
  const { t } = useTranslation()
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const { onCreateSession, onSendMessage } = useAppShellContext()
  const { onOpenFileExternal } = usePlatform()
  const { navigate } = useNavigation()

  const hints = useMemo(() => [1, 2, 3].map((number) => t(`editPopover.placeholder${number}`)), [t])

  // Later messages from the compact chat pass through here too, so each one carries the edit
  // context, not just the first.
  const send = (id: string, ...[text, attachments, skillSlugs]: Parameters<SendMessage>) => {
    const { prompt, badges } = buildEditPrompt(context, text, displayLabel)
    onSendMessage(id, prompt, attachments, skillSlugs, badges)
  }
  const startHere = async (text: string) => {
    if (!workspaceId) return
    const session = await onCreateSession(workspaceId, {
      model: 'fast',
      systemPromptPreset: 'mini',
      workingDirectory: 'none',
      hidden: true,
    })
    // Sent before the id is reported, so the request is already on its way when the chat takes the
    // form's place.
    send(session.id, text)
    onSessionChange(session.id)
  }
  const startChat = async (text: string) => {
    const { prompt, badges } = buildEditPrompt(context, text, displayLabel)
    // Closes only after the navigation has succeeded. If it rejects, the error reaches the form,
    // which is still there to show it.
    await navigate(routes.action.newSession({ input: prompt, badges, send: true, workdir: 'none' }))
    onClose()
  }

  const editFile = () => {
    onOpenFileExternal?.(context.filePath)
    onClose()
  }
  const question = t(isAddition ? 'editPopover.whatToAdd' : 'editPopover.whatToChange')
  // The label is part of the id because several contexts can share one file, and each keeps its
  // own unsent text.
  const form = {
    id: `${context.label}:${context.filePath}`,
    question,
    defaultValue,
    onEditFile: offersFile ? editFile : undefined,
  }

  if (sessionId) {
    return (
      <ChatDisplay
        sessionId={sessionId}
        isCompact
        placeholder={hints}
        sendMessage={(...message) => send(sessionId, ...message)}
      />
    )
  }
  if (inlineExecution) return <EditRequestForm {...form} placeholder={hints[0]!} onSubmit={startHere} />
  // An example follows the placeholder, so the dots and spaces at its end are cut first: "Describe
  // it…" goes in as "Describe it".
  const placeholder = t(isAddition ? 'editPopover.addPlaceholder' : 'editPopover.describePlaceholder')
  return (
    <EditRequestForm
      {...form}
      placeholder={
        example
          ? t('editPopover.withExample', { text: placeholder.replace(/[\s.…]+$/, ''), example })
          : placeholder
      }
      onSubmit={startChat}
    />
  )
}
