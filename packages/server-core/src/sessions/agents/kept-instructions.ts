import { isRecord } from '@lumet/core/is-record'
import { createLogger } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { HeldJson } from '@lumet/shared/utils/held-json'
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'

const log = createLogger('kept-instructions')

/** Of these, all but the newest belong to work that was done long ago. */
const MAX_KEPT = 50

/**
 * What the app told the agents of single sessions to do, so that they go on with it after a restart. It stands in the
 * user's own folder, by ids that only the sessions know: a session's folder may come from elsewhere.
 */
export class KeptInstructions {
  private readonly file = new HeldJson<Record<string, string>>({
    path: join(getConfigDir(), 'kept-instructions.json'),
    isUsable: isRecord,
    parse: (stored) =>
      Object.fromEntries(
        Object.entries(isRecord(stored) ? stored : {}).filter(([, text]) => typeof text === 'string'),
      ) as Record<string, string>,
    onUnreadable: (error) => log.warn('The kept instructions are unknown for now:', error),
  })

  /** Gives the id by which they are found. */
  keep(text: string): string {
    const id = randomUUID()
    this.file.change((kept) =>
      Object.fromEntries([...Object.entries(kept), [id, text] as const].slice(-MAX_KEPT)),
    )
    return id
  }

  find(id: string | undefined): string | undefined {
    return id === undefined ? undefined : this.file.get()[id]
  }
}
