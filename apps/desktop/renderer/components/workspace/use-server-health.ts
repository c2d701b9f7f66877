/*
 * Tests the connection to each workspace that has a remote server and keeps the results by
 * workspace id. The tests run side by side, and each one writes only its own entry, so a slow
 * server holds up none of the others.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useEffect, useState } from 'react'

export type ServerHealth = 'checking' | 'ok' | 'error'

/** Whether the servers of these workspaces answer, asked anew each time that they come into view. */
export function useServerHealth(workspaces: Workspace[], isShown: boolean): Record<string, ServerHealth> {
  const [health, setHealth] = useState<Record<string, ServerHealth>>({})
  // As a string, the list compares by content: a new array with the same servers starts no new
  // round of tests.
  const servers = JSON.stringify(
    workspaces.flatMap(({ id, remoteServer }) => (remoteServer ? [[id, remoteServer]] : [])),
  )
  useEffect(() => {
    if (!isShown) return
    let isCurrent = true
    const remotes = JSON.parse(servers) as [string, NonNullable<Workspace['remoteServer']>][]
    setHealth((known) => ({ ...known, ...Object.fromEntries(remotes.map(([id]) => [id, 'checking'])) }))
    for (const [id, { url, token }] of remotes) {
      // Answers that come after the cleanup are dropped, or an old address could overwrite the
      // state of the new one.
      const say = (isOk: boolean) =>
        isCurrent && setHealth((known) => ({ ...known, [id]: isOk ? 'ok' : 'error' }))
      window.desktopApi.testRemoteConnection(url, token).then(
        ({ ok }) => say(ok),
        () => say(false),
      )
    }
    return () => {
      isCurrent = false
    }
  }, [servers, isShown])
  return health
}
