import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { invoke } from '@lumet/shared/protocol/contract'
import { SESSIONS } from '@lumet/shared/protocol/contracts/sessions'
import type { DesktopApi } from '../../transport/desktop-api'

/** On a bad line, a call that fails may come through a little later. */
const RETRY_DELAYS_MS = [1000, 4000, 10_000]

/**
 * Ends what was begun at a server before the window left it. Only for calls that a server takes once, however often it
 * gets them: the first may be there already, and only its answer lost.
 */
export function reachLeftServer(
  api: Pick<DesktopApi, 'invokeOnServer'>,
  home: Workspace | null,
): Pick<DesktopApi, 'deleteSession' | 'getSessionMessages' | 'sendMessage'> {
  const client = {
    invoke: async (channel: string, ...args: unknown[]) => {
      // This machine's own server has answered all the same.
      if (!home?.remoteServer) throw new Error('The window has left the server of this chat')
      const { url, token } = home.remoteServer
      for (const delay of RETRY_DELAYS_MS) {
        try {
          return await api.invokeOnServer(url, token, channel, ...args)
        } catch (error) {
          console.warn(`Failed to call ${channel} on the server that the window has left:`, error)
          await new Promise((resolve) => setTimeout(resolve, delay))
        }
      }
      return api.invokeOnServer(url, token, channel, ...args)
    },
  }
  return {
    deleteSession: (...args) => invoke(client, SESSIONS.deleteSession, ...args),
    getSessionMessages: (...args) => invoke(client, SESSIONS.getSessionMessages, ...args),
    sendMessage: (...args) => invoke(client, SESSIONS.sendMessage, ...args),
  }
}
