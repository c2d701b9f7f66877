import { createLogger } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { join } from 'node:path'

const log = createLogger('approved-plans')

/** Of these, all but the newest were carried out long ago. */
const MAX_NOTED = 50

/**
 * The plans that this user approved to go on after a compaction, by the id of the approval. It stands in the user's own
 * folder, since a session's folder, and what it says of an approval, may come from elsewhere.
 */
export class ApprovedPlans {
  private readonly file = new HeldJson<string[]>({
    path: join(getConfigDir(), 'approved-plans.json'),
    isUsable: Array.isArray,
    parse: (stored) =>
      (Array.isArray(stored) ? stored : []).filter((id): id is string => typeof id === 'string'),
    onUnreadable: (error) => log.warn('The approved plans are unknown for now:', error),
  })

  note(approvalId: string): void {
    this.file.change((ids) => [...ids, approvalId].slice(-MAX_NOTED))
  }

  isNoted(approvalId: string | undefined): boolean {
    return approvalId !== undefined && this.file.get().includes(approvalId)
  }
}
