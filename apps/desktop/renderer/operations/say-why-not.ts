import { i18n } from '@lumet/shared/i18n/setup'
import { isConnectionLoss } from '@lumet/shared/protocol/connection-state'
import { explainError } from '@lumet/ui/lib/explain-error'
import { toast } from 'sonner'

interface Details {
  hint?: string
  fileManager?: string
  setting?: string
}

/** Says in a notice, headed by the text of that key, what could not be done. Never fails. */
export async function orSayWhyNot(
  attempt: Promise<unknown>,
  titleKey: string,
  details?: Details,
): Promise<void> {
  try {
    await attempt
  } catch (error) {
    sayWhyNot(error, titleKey, details)
  }
}

/** In the user's language where it is a common one: reasons come in English. */
export function describeReason(error: unknown): string {
  if (isConnectionLoss(error)) return i18n.t('toast.serverUnreachable')
  const reason = (error instanceof Error && error.message) || 'Unknown error'
  const meaning = i18n.resolvedLanguage !== 'en' && explainError(reason)
  return meaning ? i18n.t(meaning) : reason
}

export function sayWhyNot(error: unknown, titleKey: string, { hint = '', ...values }: Details = {}): void {
  const title = i18n.t(titleKey, values)
  const description = `${describeReason(error)}${hint}`
  // Once, also when it is so for hundreds of sessions.
  toast.error(title, { description, id: `${title}\n${description}` })
}
