import type { ErrorAction, Message } from '@lumet/shared/sessions/message-types'
import { ErrorMessage } from '@lumet/ui/chat/ErrorMessage'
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
  /** An error that names no way out offers to send the user's message again, or first to connect a model. */
  canRetry?: boolean
}

export function ErrorBubble({ message, sessionId, onOpenUrl, onRetry, canRetry }: ErrorBubbleProps) {
  const { t } = useTranslation()
  const { refreshLlmConnections } = useAppShellContext()
  const hasModel = useAtomValue(llmConnectionsAtom).some(({ models }) => models?.length)
  // One button under both names: it keeps the focus when a model is there.
  const wayOut: ErrorAction = {
    key: 'way-out',
    ...(hasModel
      ? { label: t('common.retry'), action: 'retry' }
      : { label: t('providerConnect.title'), action: 'settings' }),
  }
  const { errorActions = [], errorCanRetry = true } = message
  const isOffered = canRetry && errorCanRetry && errorActions.length === 0
  const [isConnecting, setIsConnecting] = useState(false)
  return (
    <>
      <ErrorMessage
        message={isOffered ? { ...message, errorActions: [wayOut] } : message}
        onAction={(action) =>
          handleErrorMessageAction(action, {
            sessionId,
            onOpenUrl,
            onOpenSettings: () => (isOffered ? setIsConnecting(true) : navigate(routes.view.settings('ai'))),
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
