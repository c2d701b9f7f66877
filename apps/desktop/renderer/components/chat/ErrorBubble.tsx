import type { ErrorAction, Message } from '@lumet/shared/sessions/message-types'
import { ErrorMessage } from '@lumet/ui/chat/ErrorMessage'
import { explainError } from '@lumet/ui/lib/explain-error'
import { useAtomValue } from 'jotai'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { llmConnectionsAtom } from '@/atoms/window-state'
import { ProviderConnectDialog } from '@/components/provider-connect/ProviderConnectDialog'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { navigate, routes } from '@/navigation/navigate'
import { handleErrorMessageAction } from './error-actions'

export interface ErrorBubbleProps {
  message: Message
  sessionId?: string
  onOpenUrl: (url: string) => void
  onRetry?: () => void
  /** The last error offers to send the user's message again, or first to connect a model. */
  canRetry?: boolean
}

export function ErrorBubble({ message, sessionId, onOpenUrl, onRetry, canRetry }: ErrorBubbleProps) {
  const { t } = useTranslation()
  const { refreshLlmConnections } = useAppShellContext()
  const hasModel = useAtomValue(llmConnectionsAtom).some(({ models }) => models?.length)
  // Damaged settings show no models; once they are mended, they do.
  const canSendAgain = hasModel || explainError(message.content) === 'knownErrors.settingsDamaged'
  // One button under both names: it keeps the focus when a model is there.
  const wayOut: ErrorAction = {
    key: 'way-out',
    ...(canSendAgain
      ? { label: t('common.retry'), action: 'retry' }
      : { label: t('providerConnect.title'), action: 'settings' }),
  }
  const { errorCanRetry = true, errorActions = [] } = message
  const others = errorActions.filter(({ action }) => action !== 'retry')
  // What can be mended in the settings may go well the next time.
  const isOffered = canRetry && (errorCanRetry || others.some(({ action }) => action === 'settings'))
  const [isConnecting, setIsConnecting] = useState(false)
  return (
    <>
      <ErrorMessage
        message={{ ...message, errorActions: isOffered ? [...others, wayOut] : others }}
        isOld={!canRetry}
        onAction={(action) =>
          handleErrorMessageAction(action, {
            sessionId,
            onOpenUrl,
            onOpenSettings: () =>
              action === wayOut ? setIsConnecting(true) : navigate(routes.view.settings('ai')),
            onRetry,
          })
        }
      />
      <ProviderConnectDialog
        open={isConnecting}
        onOpenChange={setIsConnecting}
        onConnected={() => void refreshLlmConnections()}
      />
    </>
  )
}
