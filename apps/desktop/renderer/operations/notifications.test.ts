/*
 * Checks what notifyOfAnswer hands to the system's notifications or to a screen reader, in windows
 * with and without focus. Each test opens a window on a fresh store and a faked api. The focus is
 * kept in a variable of the tested module, which the tests share, so each sets it anew through
 * openWindow before it tells of an answer.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { setupI18n } from '@lumet/shared/i18n/setup'
import type { Message, MessageRole } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createStore } from 'jotai'
import { expect, test, vi } from 'vitest'
import { showMessagesAtom } from '@/atoms/shown-messages'
import { notificationsEnabledAtom, windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { notifyOfAnswer, startNotifications } from './notifications'
import type { Root } from './root'

// The row without an answer expects the translated fallback text, not its key.
setupI18n()

const say = (role: MessageRole, content: string): Message => ({ id: content, role, content, timestamp: 1 })
/**
 * An earlier turn that is complete. 'Seven' must not show up when the turn after it brought no
 * answer.
 */
const before = [say('user', 'Count'), say('assistant', 'Seven')]

async function openWindow(isFocused: boolean) {
  const store = createStore()
  store.set(notificationsEnabledAtom, true)
  store.set(windowWorkspaceIdAtom, 'w')
  const showNotification = vi.fn(async () => {})
  const api = {
    isChannelAvailable: () => true,
    getWindowFocusState: async () => isFocused,
    onWindowFocusChange: () => () => {},
    onNotificationNavigate: () => () => {},
    refreshBadge: async () => {},
    showNotification,
  }
  const root = { api, store } as unknown as Root
  startNotifications(root)
  // The focus arrives in a then callback. Without this wait the module would still hold the former
  // value, which is true at first, and would speak instead of calling showNotification.
  await Promise.resolve()
  return { root, showNotification }
}

test.each<[string, Message[], string]>([
  ['an answer', [say('user', 'Again'), say('assistant', '**Eight**')], 'Eight'],
  [
    'what is read and no data',
    [say('user', 'Again'), say('assistant', 'So:\n```chart\n{"a":1}\n```\n| city |\n|---|\n| Oslo |')],
    'So: city Oslo',
  ],
  ['a failure', [say('user', 'Again'), say('error', 'The model is away')], 'The model is away'],
  ['no word', [say('user', 'Again')], 'Orvan Code has a new message for you'],
])('%s is what the notification shows, not the answer before', async (_name, turn, body) => {
  const { root, showNotification } = await openWindow(false)
  notifyOfAnswer(root, { id: 's', name: 'Stock', messages: [...before, ...turn] } as Session)
  expect(showNotification).toHaveBeenCalledWith('Stock', body, 'w', 's')
})

test('the notification of a chat on another server leads there, though its workspace has an id that is known here', async () => {
  const { root, showNotification } = await openWindow(false)
  const remoteServer = { url: 'wss://far', token: 't', remoteWorkspaceId: 'w' }
  // The session's workspace id 'w' is also that of a workspace in this list, but the window shows
  // 'far' on another server, so 'far' is the id to expect.
  root.store.set(workspacesAtom, [{ id: 'w' }, { id: 'far', remoteServer }] as Workspace[])
  root.store.set(windowWorkspaceIdAtom, 'far')
  notifyOfAnswer(root, { id: 's', name: 'Stock', workspaceId: 'w', messages: before } as Session)
  expect(showNotification).toHaveBeenCalledWith('Stock', 'Seven', 'far', 's')
})

test('whoever listens to the window hears of the chats that it does not show', async () => {
  const ariaNotify = vi.fn()
  vi.stubGlobal('document', { ariaNotify })
  const { root, showNotification } = await openWindow(true)
  root.store.set(showMessagesAtom, 'shown')
  // The window has the focus, so neither chat reaches showNotification. 'shown' is on the page and
  // stays silent, which leaves one spoken line for 's'.
  for (const id of ['shown', 's']) notifyOfAnswer(root, { id, name: 'Stock', messages: before } as Session)
  expect(ariaNotify.mock.calls).toEqual([['Stock: Seven']])
  expect(showNotification).not.toHaveBeenCalled()
})
