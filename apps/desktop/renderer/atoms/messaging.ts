import type { MessagingBinding, MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { atom } from 'jotai'

const bindingsAtom = atom<MessagingBinding[]>([])

/** The chats that talk to sessions of the window's workspace. */
export const messagingBindingsAtom = atom((get) => get(bindingsAtom))

export const setMessagingBindingsAtom = atom(null, (_get, set, bindings: MessagingBinding[]) =>
  set(
    bindingsAtom,
    bindings.filter(({ enabled }) => enabled),
  ),
)

export const messagingBindingsBySessionAtom = atom((get) => {
  const bySession = new Map<string, MessagingBinding[]>()
  for (const binding of get(bindingsAtom)) {
    bySession.set(binding.sessionId, [...(bySession.get(binding.sessionId) ?? []), binding])
  }
  return bySession
})

export type MessagingDialogState =
  | { kind: 'closed' }
  | {
      kind: 'pairing'
      platform: MessagingPlatform
      sessionId: string
      /** None while it is made. */
      code?: string
      expiresAt?: number
      botUsername?: string
      /** Shown in place of the code. */
      error?: string
    }
  /** Then goes on to pair a chat with that session. */
  | { kind: 'wa_connect'; continueToPairingSessionId?: string }

/** The one messaging dialog of a window. It outlives the menu that opened it. */
export const messagingDialogAtom = atom<MessagingDialogState>({ kind: 'closed' })
