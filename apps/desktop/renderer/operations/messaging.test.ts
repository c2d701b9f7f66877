/*
 * Drives followMessagingBindings with a faked api and a real jotai store, to pin down which new
 * binding closes an open pairing dialog. The fake lists one growing array of bindings, and calling
 * the captured listener makes the followed list be read again.
 */
import { createStore } from 'jotai'
import { expect, test, vi } from 'vitest'
import { messagingDialogAtom } from '@/atoms/messaging'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { DesktopApi } from '../../transport/desktop-api'
import { followMessagingBindings } from './messaging'

test('a pairing code goes from the screen once its own session has the chat', async () => {
  const store = createStore()
  store.set(windowWorkspaceIdAtom, 'sales')
  const paired: object[] = []
  const bind = (sessionId: string) => paired.push({ id: sessionId, sessionId, platform: 'telegram' })
  let changed: (workspaceId: string) => void = () => {}
  // A copy, so that a list already handed out doesn't grow with a later bind.
  const getMessagingBindings = vi.fn(async () => [...paired])
  const api = {
    getMessagingBindings,
    onMessagingBindingChanged: (listener: typeof changed) => ((changed = listener), () => {}),
    onReconnected: () => () => {},
  } as unknown as DesktopApi
  bind('old')
  // The session has taken another id since the code was made.
  const drafts = { getCurrentId: (id: string) => (id === 'former' ? 'new' : id) }
  followMessagingBindings({ api, drafts, store })
  await vi.waitFor(() => expect(getMessagingBindings).toHaveBeenCalled())
  store.set(messagingDialogAtom, { kind: 'pairing', platform: 'telegram', sessionId: 'former', code: '1' })
  // New and on the right platform, but of another session: the dialog has to stay.
  bind('other')
  changed('sales')
  await vi.waitFor(() => expect(getMessagingBindings).toHaveBeenCalledTimes(2))
  expect(store.get(messagingDialogAtom).kind).toBe('pairing')
  // The dialog names 'former', which getCurrentId turns into 'new', so this one counts as its own.
  bind('new')
  changed('sales')
  await vi.waitFor(() => expect(store.get(messagingDialogAtom).kind).toBe('closed'))
})
