/*
 * Links a page to the main process in two ways: messages through the given send function, and a
 * blocking HTTP request. A call waits in a map under its number until an answer with the same
 * number settles it. Events from outside go to the listeners registered under their name.
 */
import type { PageLink } from './page-link'
import {
  ASK_PATH,
  KEY_HEADER,
  type CallResult,
  type PageBoot,
  type PageMessage,
  type PageReceiver,
} from './page-protocol'

interface PendingCall {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

export function connectToMain(
  boot: PageBoot,
  send: (message: PageMessage) => void,
): Pick<PageLink, 'call' | 'tell' | 'ask' | 'on'> & Pick<PageReceiver, 'answer' | 'hear'> {
  const pending = new Map<number, PendingCall>()
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>()
  let lastId = 0
  return {
    call: (name, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        // Stored before sending, so that even an immediate answer finds it.
        pending.set(id, { resolve, reject })
        send({ kind: 'call', id, name, args })
      }),
    tell: (name, ...args) => send({ kind: 'tell', name, args }),
    ask(name, ...args) {
      const request = new XMLHttpRequest()
      // The false makes the request synchronous: the page stands still until the response is
      // there.
      request.open('POST', ASK_PATH, false)
      request.setRequestHeader(KEY_HEADER, boot.key)
      request.send(JSON.stringify({ name, args }))
      const result = JSON.parse(request.responseText) as CallResult
      if ('error' in result) throw new Error(result.error)
      return result.value
    },
    on(name, listener) {
      const group = listeners.get(name) ?? new Set()
      listeners.set(name, group.add(listener))
      return () => group.delete(listener)
    },
    answer(id, result) {
      const call = pending.get(id)
      pending.delete(id)
      // An answer whose number is unknown or already settled does nothing.
      if ('error' in result) call?.reject(new Error(result.error))
      else call?.resolve(result.value)
    },
    hear(name, args) {
      for (const listener of listeners.get(name) ?? []) listener(...args)
    },
  }
}
