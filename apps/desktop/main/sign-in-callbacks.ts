import { randomUUID } from 'node:crypto'
import { createCallbackServer, type CallbackServer } from '@lumet/shared/oauth/callback-server'

interface OpenCallback {
  server: CallbackServer
  /** Rejects when it is closed first. */
  query: Promise<Record<string, string>>
  giveUp: (reason: Error) => void
}

/** Lets pages wait for the user's browser to come back from a sign-in. */
export function createSignInCallbacks() {
  const open = new Map<string, OpenCallback>()
  return {
    'oauth:openCallback': async () => {
      const server = await createCallbackServer()
      const id = randomUUID()
      let giveUp: OpenCallback['giveUp']
      const closed = new Promise<never>((_resolve, reject) => (giveUp = reject))
      const query = Promise.race([server.promise.then((callback) => callback.query), closed])
      query.catch(() => {
        // Whoever waits for it hears of it.
      })
      open.set(id, { server, query, giveUp: giveUp! })
      return { id, url: server.url }
    },
    'oauth:awaitCallback': (_window: unknown, id: string) => {
      const callback = open.get(id)
      if (!callback) throw new Error('The sign-in was given up')
      return callback.query
    },
    'oauth:closeCallback': (_window: unknown, id: string) => {
      const callback = open.get(id)
      open.delete(id)
      callback?.server.close()
      callback?.giveUp(new Error('The sign-in was given up'))
    },
  }
}
