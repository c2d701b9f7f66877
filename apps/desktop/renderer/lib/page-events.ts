import type { Message } from '@lumet/shared/sessions/message-types'

/** What the window's root tells the pages and composers that show a session. */
export interface PageEvents {
  /** Replaces the entry with either id in the session's list of waiting messages, or joins it. */
  'lumet:queued-input-add': { sessionId: string; message: Message; optimisticMessageId?: string }
  'lumet:queued-input-remove': { sessionId: string; messageId: string; optimisticMessageId?: string }
  /** The text is the whole new draft; nothing waits any more. */
  'lumet:restore-input': { sessionId: string; text: string }
  'lumet:compaction-complete': { sessionId: string }
}

export function dispatchPageEvent<Name extends keyof PageEvents>(name: Name, detail: PageEvents[Name]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** Gives back its undo. */
export function onPageEvent<Name extends keyof PageEvents>(
  name: Name,
  callback: (detail: PageEvents[Name]) => void,
): () => void {
  const listener = (event: Event) => callback((event as CustomEvent<PageEvents[Name]>).detail)
  window.addEventListener(name, listener)
  return () => window.removeEventListener(name, listener)
}
