import { errorText } from '@lumet/core/error-text'
import type { Logger } from '@lumet/core/scoped-logger'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { join } from 'node:path'
import { deleteSharedCopy } from './viewer-service'

const TIMEOUT_MS = 5000
const AGAIN_MS = 10 * 60_000

interface DeletedShare {
  sharedId: string
}

/** The public copies of deleted sessions that the viewer service still has. Nobody else can take them back any more. */
export class DeletedShares {
  private readonly open = new OpenMessages<DeletedShare>(join(getConfigDir(), 'deleted-shares.json'))

  constructor(private readonly log: Logger) {}

  /** Never fails: while the service is away it is asked again, by the next server too. */
  async revoke(sharedId: string): Promise<void> {
    const share = { sharedId }
    this.open.add(share)
    await this.tryToRevoke(share)
  }

  /** For those that the last server left. */
  resume(): void {
    for (const share of this.open.takeOld()) void this.tryToRevoke(share)
  }

  private async tryToRevoke(share: DeletedShare): Promise<void> {
    const { sharedId } = share
    try {
      if (!(await deleteSharedCopy(sharedId, AbortSignal.timeout(TIMEOUT_MS))))
        throw new Error('It was refused')
      this.open.remove(share)
      this.log.info(`Revoked the share ${sharedId} of a deleted session`)
    } catch (error) {
      this.log.warn(`The share ${sharedId} of a deleted session stays for now:`, errorText(error))
      setTimeout(() => void this.tryToRevoke(share), AGAIN_MS).unref()
    }
  }
}
