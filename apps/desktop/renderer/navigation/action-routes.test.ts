/*
 * Runs the `new-session` action against a real jotai store and a draft kept in a variable, with no
 * server behind it.
 */
import { createStore } from 'jotai'
import { expect, test } from 'vitest'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { Root } from '@/operations/root'
import { runActionRoute } from './action-routes'

test('a text that is given to the new chat takes away none that was written there', async () => {
  let draft = ''
  const drafts = { getText: () => draft, setText: (_: string, text: string) => (draft = text) }
  const store = createStore()
  store.set(windowWorkspaceIdAtom, 'w')
  const open = async (input: string) => {
    const route = { type: 'action' as const, name: 'new-session', params: { input } }
    // Neither `api` nor a session is needed, as without `send` the route only fills the draft.
    await runActionRoute({ store, drafts } as unknown as Root, route, () => {})
    return draft
  }
  expect(await open('Ask about May')).toBe('Ask about May')
  draft = 'Half written'
  expect(await open('Ask about May')).toBe('Ask about May\n\nHalf written')
  // The same link again adds nothing, because the draft already begins with its text.
  expect(await open('Ask about May')).toBe('Ask about May\n\nHalf written')
})
