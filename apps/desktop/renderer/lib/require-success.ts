import type { SuccessResult } from '@lumet/shared/protocol/app-requests'

/** Some calls answer with their failure; this makes it one. */
export async function requireSuccess(answer: Promise<SuccessResult>): Promise<void> {
  const { success, error } = await answer
  if (!success) throw new Error(error || 'Unknown error')
}
