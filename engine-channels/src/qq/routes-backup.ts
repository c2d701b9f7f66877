import { existsSync, rmSync } from 'node:fs'
import { writePrivateFile } from '../files/private-files'
import { readRoutesFile } from '../routing/routes-file'
import type { SessionRouter } from '../routing/session-router'
import { errorLine } from '../text/channel-log'

/**
 * A copy of the channel's own routes, from its end to its next start: a host that ends cleanly lets all its channels
 * forget theirs, but the conversations of this one go on.
 */
export class RoutesBackup {
  /** Until the copy was given back, it is the newest that there is. */
  private isRestored = false

  constructor(
    private readonly channelName: string,
    private readonly path: string,
    private readonly log: (text: string) => void,
  ) {}

  save(router: SessionRouter): void {
    if (!this.isRestored) return
    try {
      writePrivateFile(this.path, JSON.stringify(router.exportRoutes(this.channelName)))
      this.isRestored = false
    } catch (error) {
      this.log(`backupGlobalSessions failed: ${errorLine(error, 200)}`)
    }
  }

  restore(router: SessionRouter): void {
    if (this.isRestored) return
    this.isRestored = true
    if (!existsSync(this.path)) return
    try {
      const { routes = [] } = readRoutesFile(this.path) ?? {}
      const own = routes.filter(([, { target }]) => target.channelName === this.channelName)
      router.adoptRoutes(Object.fromEntries(own))
      // From here on the router's own file is newer: a chat that is cleared must stay so.
      rmSync(this.path, { force: true })
    } catch (error) {
      this.log(`restoreGlobalSessions failed: ${errorLine(error, 200)}`)
    }
  }
}
