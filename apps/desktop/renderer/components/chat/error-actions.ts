/*
 * Turns the action attached to an error message into a call to one of the handlers. Settings and
 * the focus of the composer have defaults, so these work without options, whereas a link needs
 * `onOpenUrl`.
 */
import type { ErrorAction } from '@lumet/shared/sessions/message-types'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { navigate, routes } from '@/navigation/navigate'

export interface HandleErrorMessageActionOptions {
  sessionId?: string
  onOpenUrl?: (url: string) => void
  onOpenSettings?: () => void
  /** Sends the user's message again. Without it the composer takes the focus. */
  onRetry?: () => void
  onRetryFocus?: (detail: { sessionId?: string }) => void
}

export function handleErrorMessageAction(
  { action, url }: ErrorAction,
  {
    sessionId,
    onOpenUrl,
    onOpenSettings = () => navigate(routes.view.settings()),
    onRetry,
    onRetryFocus = dispatchFocusInputEvent,
  }: HandleErrorMessageActionOptions = {},
): void {
  // An `open_url` without a url does nothing, and so does an action not listed here.
  if (action === 'open_url' && url) onOpenUrl?.(url)
  else if (action === 'settings') onOpenSettings()
  else if (action === 'retry') (onRetry ?? (() => onRetryFocus({ sessionId })))()
}
