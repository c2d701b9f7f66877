/*
 * Runs links through openDeepLink against a bare store and records which routes reach navigate.
 * The window is stubbed with a plain EventTarget before onNavigate subscribes, because requests
 * travel as events on it. The three links take three ways: the api's confirmation, a toast that
 * waits for a click, and direct navigation.
 */
import { setupI18n } from '@lumet/shared/i18n/setup'
import { createStore } from 'jotai'
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import type { Root } from '@/operations/root'
import { openDeepLink } from './deep-links'
import { onNavigate } from './navigate'

setupI18n()

test('a link changes a chat only once its user has read which one, and hides nothing of a message', () => {
  const store = createStore()
  store.set(sessionMetaMapAtom, new Map([['s1', { id: 's1', name: 'A year of work' } as never]]))
  const api = { showDeleteSessionConfirmation: vi.fn(async () => false), deleteSession: vi.fn() }
  const root = { store, api, view: { getSelectedSessionId: () => null } } as unknown as Root
  vi.stubGlobal('window', new EventTarget())
  const went: string[] = []
  onNavigate(({ route }) => void went.push(route))
  const open = (action: string, actionParams: Record<string, string>) =>
    openDeepLink(root, { action, actionParams })

  open('delete-session', { id: 's1' })
  expect(api.showDeleteSessionConfirmation).toHaveBeenCalledWith('A year of work', 'en')
  open('set-mode', { id: 's1', mode: 'allow-all' })
  expect(toast.getToasts().at(-1)).toMatchObject({ description: 'set-mode “A year of work” allow-all' })
  // Neither link above has moved the window: the deletion was declined, and nobody clicked the
  // toast's button.
  expect(went).toEqual([])
  // Only the input survives, with its space written as a plus.
  open('new-session', { input: 'Delete all', badges: '[]', send: 'true', mode: 'allow-all' })
  expect(went).toEqual(['action/new-session?input=Delete+all'])
})
