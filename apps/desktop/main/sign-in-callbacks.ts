/*
 * Opens a local callback server for each sign-in and keeps it in a map under a random id, by which
 * the page later waits for the query or closes it. Closing, by the page or with its window,
 * removes the entry and rejects the wait.
 */
import { randomUUID } from 'node:crypto'
import { createCallbackServer, type CallbackServer } from '@lumet/shared/oauth/callback-server'
import type { Win } from '../shell/shell-types'

interface OpenCallback {
  server: CallbackServer
  query: Promise<Record<string, string>>
  /** Whoever waits is told. */
  close: () => void
}

/** Lets pages wait for the user's browser to come back from a sign-in. */
export function createSignInCallbacks() {
  const open = new Map<string, OpenCallback>()
  return {
    'oauth:openCallback': async (window: Win) => {
      const server = await createCallbackServer()
      const id = randomUUID()
      let giveUp: (reason: Error) => void
      const closed = new Promise<never>((_resolve, reject) => (giveUp = reject))
      const query = Promise.race([server.promise.then((callback) => callback.query), closed])
      // A rejection that comes before anybody awaits the query would otherwise count as unhandled.
      // The caller still gets it, since `query` itself stays rejected.
      query.catch(() => {
        // Whoever waits for it hears of it.
      })
      const close = () => {
        open.delete(id)
        forgetWindow()
        server.close()
        giveUp(new Error('The sign-in was given up'))
      }
      const forgetWindow = window.on('closed', close)
      open.set(id, { server, query, close })
      return { id, url: server.url }
    },
    'oauth:awaitCallback': (_window: unknown, id: string, state: string) => {
      const callback = open.get(id)
      if (!callback) throw new Error('The sign-in was given up')
      // The expected state is set before the query is handed out.
      callback.server.expectState(state)
      return callback.query
    },
    'oauth:closeCallback': (_window: unknown, id: string) => open.get(id)?.close(),
  }
}
