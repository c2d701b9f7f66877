import { errorText } from '@lumet/core/error-text'
import type { TFunction } from 'i18next'

/** What went wrong with a pairing, in the user's words where there are any. */
export function classifyMessagingError(error: unknown, t: TFunction): string {
  const reason = errorText(error)
  if (/not connected|no adapter|not configured/i.test(reason)) return t('toast.messagingNotConfigured')
  return /rate.?limit/i.test(reason) ? t('toast.messagingRateLimited') : reason
}
