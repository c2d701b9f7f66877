import { errorText } from '@lumet/core/error-text'
import type { PlatformLogger } from '../runtime/platform-services'

export type SuccessAnswer = { success: true } | { success: false; error?: string }

/** For requests whose failure the page shows to the user: it is logged, and answered instead of raised. */
export async function answerFailure<Answer>(
  logger: PlatformLogger,
  label: string,
  work: () => Answer | Promise<Answer>,
): Promise<Answer | { success: false; error: string }> {
  try {
    return await work()
  } catch (error) {
    const text = errorText(error)
    logger.error(`${label}: ${text}`)
    return { success: false, error: text }
  }
}
