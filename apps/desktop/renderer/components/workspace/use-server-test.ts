/*
 * Holds the address and token being edited together with the state of their connection test. A
 * counter ties each answer to the request it belongs to: both an edit and a new run raise it, and
 * an answer whose number is no longer the latest changes nothing.
 */
import { errorText } from '@lumet/core/error-text'
import type { RemoteConnectionTestResult } from '@lumet/shared/protocol/app-requests'
import { useRef, useState } from 'react'

export type ServerTest =
  | { state: 'idle' | 'testing' }
  | { state: 'error'; error: string }
  | { state: 'ok'; version?: string; workspaces: { id: string; name: string }[] }

const IDLE: ServerTest = { state: 'idle' }

/** The address and token of a server, and whether it can be used with them. Each change asks for a new test. */
export function useServerTest(initial: { url: string; token: string }) {
  const [server, setServer] = useState(initial)
  const [test, setTest] = useState(IDLE)
  const lastTest = useRef(0)

  const change = (fields: Partial<typeof initial>) => {
    // Makes a running test stale, so its answer can't mark the edited address as tested.
    lastTest.current++
    setTest(IDLE)
    setServer({ ...server, ...fields })
  }
  /** Gives the workspaces of a server that answered. */
  const run = async (): Promise<{ id: string; name: string }[] | undefined> => {
    const current = ++lastTest.current
    setTest({ state: 'testing' })
    const result = await window.desktopApi
      .testRemoteConnection(server.url, server.token)
      .catch((error: unknown): RemoteConnectionTestResult => ({ ok: false, error: errorText(error) }))
    // If run 1 is still waiting when run 2 starts, the counter stands at 2 and the answer to run 1
    // is ignored.
    if (lastTest.current !== current) return undefined
    if (!result.ok) {
      setTest({ state: 'error', error: result.error || 'Connection failed' })
      return undefined
    }
    // An empty list still means success; failed or outdated tests give undefined, so callers must
    // tell the two apart.
    const workspaces = (!result.needsWorkspace && result.remoteWorkspaces) || []
    setTest({ state: 'ok', version: result.serverVersion, workspaces })
    return workspaces
  }
  const fail = (error: string) => setTest({ state: 'error', error })
  return { server, test, change, run, fail }
}
