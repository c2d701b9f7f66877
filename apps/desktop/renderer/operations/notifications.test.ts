import { setupI18n } from '@lumet/shared/i18n/setup'
import type { Message, MessageRole } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { createStore } from 'jotai'
import { expect, test, vi } from 'vitest'
import { notificationsEnabledAtom, windowWorkspaceIdAtom } from '@/atoms/window-state'
import { notifyOfAnswer, startNotifications } from './notifications'
import type { Root } from './root'

setupI18n()

const say = (role: MessageRole, content: string): Message => ({ id: content, role, content, timestamp: 1 })
const before = [say('user', 'Count'), say('assistant', 'Seven')]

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
  const store = createStore()
  store.set(notificationsEnabledAtom, true)
  store.set(windowWorkspaceIdAtom, 'w')
  const api = {
    isChannelAvailable: () => true,
    getWindowFocusState: async () => false,
    onWindowFocusChange: () => () => {},
    onNotificationNavigate: () => () => {},
    refreshBadge: async () => {},
    showNotification: vi.fn(async () => {}),
  }
  const root = { api, store } as unknown as Root
  startNotifications(root)
  await Promise.resolve()
  notifyOfAnswer(root, { id: 's', name: 'Stock', messages: [...before, ...turn] } as Session)
  expect(api.showNotification).toHaveBeenCalledWith('Stock', body, 'w', 's')
})
